/** The page API. The room's view and the course-ware run nowhere but in the client. */
export const client = window.ZI2Dodeve as Required<NonNullable<typeof window.ZI2Dodeve>>;
