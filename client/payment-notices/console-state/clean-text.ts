const invisible = /[\p{Cc}\u200b-\u200f\u202a-\u202e\u2060-\u206f]/gu;

/** What somebody outside has typed, without what could turn or hide the text around it. */
export function cleanText(value: unknown, length = 200): string {
  return typeof value === 'string' ? value.replace(invisible, '').trim().slice(0, length) : '';
}
