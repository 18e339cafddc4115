// The texts of the profile dialog.
import dayjs from 'dayjs';
import type { UserRecord } from '../../shell/session';

export type Profile = Partial<UserRecord>;

export const NOT_GIVEN = '暂无';

/**
 * Keyed by numbers, so a sex sent as text finds no label.
 */
const sexes = new Map<unknown, string>([
  [1, '男'],
  [2, '女'],
]);

/**
 * Object.entries turns the keys into text: '13' finds 三年级, but the number 13 finds nothing and
 * leaves the row blank.
 */
const grades = new Map<unknown, string>(
  Object.entries({
    ...{ 61: '学前班', 11: '一年级', 12: '二年级', 13: '三年级', 14: '四年级', 15: '五年级', 16: '六年级' },
    ...{ 2: '初一', 3: '初二', 4: '初三', 5: '高一', 6: '高二', 7: '高三' },
  }),
);

/** Returns the rows below the registered name, by their labels. */
export function profileRows(profile: Profile): Record<string, string> {
  // For undefined, dayjs would return the current time. Null gives an invalid date instead, so a
  // missing or empty birthday stays blank.
  const birthday = dayjs(profile.birthday || null);
  return {
    性别: sexes.get(profile.sex) ?? NOT_GIVEN,
    生日: birthday.isValid() ? birthday.format('YYYY-MM-DD') : '',
    所在地: `${profile.province ?? ''} - ${profile.city ?? ''}`,
    年级: grades.get(profile.grade) ?? '',
    学校: profile.schoolName || NOT_GIVEN,
    QQ: profile.qq || NOT_GIVEN,
    家长电话: profile.pphone || NOT_GIVEN,
  };
}
