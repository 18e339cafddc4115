/** Selects the cloud rules for the time before class or in class. */
export const CourseStatus = {
  Front: 'Front',
  Ing: 'Ing',
} as const;
export type CourseStatus = (typeof CourseStatus)[keyof typeof CourseStatus];

/** Key of the rule groups in both stores. */
export const CloudRulesKey = {
  CloudRules: 'EV2CloudRules',
} as const;
export type CloudRulesKey = (typeof CloudRulesKey)[keyof typeof CloudRulesKey];

/** Origin of a group in the rule file. */
export const CloudRulesTmpKey = {
  Noctil: 'noctil',
  Course: 'course',
} as const;
export type CloudRulesTmpKey = (typeof CloudRulesTmpKey)[keyof typeof CloudRulesTmpKey];
