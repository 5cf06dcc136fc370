import { withoutAccents } from '../../core/values/folded-name';

/** Whether a choice is meant by what was typed: a part of its name, its code or the initials of its words. */

const folded = (text: string): string => withoutAccents(text).toLowerCase().replace(/\s/g, '');

function initials(text: string): string {
  const words = withoutAccents(text).match(/[a-z]+/gi) ?? [];
  return words.map((word) => word[0]).join('');
}

export function matchesFilter(text: string, value: string, filter: string): boolean {
  const typed = folded(filter);
  return [text, value, initials(text)].some((name) => folded(name).includes(typed));
}
