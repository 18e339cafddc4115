/** The page API. It always exists, since the room's view and the course-ware only run in the client. */
export const client = window.ZI2Dodeve as Required<NonNullable<typeof window.ZI2Dodeve>>;
