/*
 * Turns grants into editable text and back. Both directions use the same table of words, and a
 * right missing from it is written and read as it stands, so editing the text doesn't lose it.
 */
import type { ScaleTrackingSettings } from '../../../contract/scale-labels';

/** Who may do what with the labels, as text: "100482：查看，扫码", a line for each user number. */

const rightWords: readonly (readonly [right: string, word: string])[] = [
  ['read', '查看'],
  ['scan', '扫码'],
  ['void', '作废'],
];
const wordOf = (right: string): string => rightWords.find(([known]) => known === right)?.[1] ?? right;
const rightOf = (word: string): string => rightWords.find(([, known]) => known === word)?.[0] ?? word;

export const grantLine = (user: string, rights: readonly string[]): string =>
  `${user}：${rights.map(wordOf).join('，')}`;

/**
 * A line shows the user number where the account is known, and otherwise the key of the grant.
 * Reading the text back therefore gives user numbers as keys.
 */
export const grantText = ({ grants, grant_accounts }: Pick<ScaleTrackingSettings, 'grants' | 'grant_accounts'>) =>
  Object.entries(grants)
    .map(([user, rights]) => grantLine(grant_accounts[user]?.user_number ?? user, rights))
    .join('\n');

/** Whom a line names; empty where it names nobody. */
export const userOfLine = (line: string): string => /^[^:：]+(?=[:：])/.exec(line.trim())?.[0].trim() ?? '';

export function readGrants(text: string): Record<string, string[]> {
  const grants = new Map<string, string[]>();
  for (const line of text.split('\n').filter((one) => one.trim())) {
    const user = userOfLine(line);
    if (!user) throw new Error('员工权限格式：用户编号：查看，扫码，作废');
    if (grants.has(user)) throw new Error(`员工权限里“${user}”写了两行，请合并成一行。`);
    // Everything after the first colon, in either width: "12：查看，扫码" gives "查看" and "扫码". Trimming
    // below also removes a carriage return, and empty pieces fall out, so "7:" is a user without
    // rights.
    const words = line.slice(line.search(/[:：]/) + 1).split(/[,，]/);
    grants.set(user, words.map((word) => rightOf(word.trim())).filter(Boolean));
  }
  return Object.fromEntries(grants);
}
