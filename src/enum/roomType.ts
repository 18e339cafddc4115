/** Steps of a mixed room. */
export const MIX_ROOM_STEP_TYPE = {
  DIRECT: 1,
  SIGN: 2,
  GROUP: 3,
  SING_AND_GROUP: 4,
} as const;
export type MIX_ROOM_STEP_TYPE = (typeof MIX_ROOM_STEP_TYPE)[keyof typeof MIX_ROOM_STEP_TYPE];

export const TeacherType = {
  STAND: 1,
  SIT: 2,
} as const;
export type TeacherType = (typeof TeacherType)[keyof typeof TeacherType];
