/** What a lesson's data in a page asks the main process for; the first argument names the service. */
export const LessonChannel = {
  /** Synchronous: "runtimeConfig", "getAllRules", "getThemePath". */
  NOW: 'commonData/now',
  /** "getThemeFileById" */
  LATER: 'commonData/later',
} as const;
