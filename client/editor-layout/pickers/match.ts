import { withoutAccents } from '../../core/values/folded-name';

/** Whether a choice is meant by what the user has typed: in Chinese, by Latin initials or word starts, or by its code. */

const plain = (text: unknown): string =>
  withoutAccents(String(text ?? ''))
    .toLowerCase()
    .replace(/\s/g, '');

export function matchesTyped(label: unknown, value: unknown, query: unknown): boolean {
  const typed = plain(query);
  if (!typed) return true;
  if (plain(value).startsWith(typed)) return true;
  if (/^[a-z][a-z0-9]*$/.test(typed)) {
    const words =
      withoutAccents(String(label ?? ''))
        .toLowerCase()
        .match(/[a-z][a-z0-9]*/g) ?? [];
    const initials = words.map((word) => word[0]).join('');
    return [...words, initials].some((word) => word.startsWith(typed));
  }
  return /\p{Script=Han}/u.test(typed) ? plain(label).includes(typed) : plain(label).startsWith(typed);
}
