/** How wide a username may be; a Chinese character takes two units. */
const narrowest = 4;
const widest = 16;

export const usernamePattern = '[A-Za-z0-9\\u3400-\\u4DBF\\u4E00-\\u9FFF]+';

/** Names are told apart without regard to case: they are kept in capitals. */
export function normalizeMemberUsername(name: string): string {
  return name.replace(/[a-z]/g, (letter) => letter.toUpperCase());
}

function characterUnits(character: string): number {
  return /[\u3400-\u4DBF\u4E00-\u9FFF]/.test(character) ? 2 : 1;
}

function memberUsernameUnits(name: string): number {
  return [...name].reduce((units, character) => units + characterUnits(character), 0);
}

export function limitMemberUsername(name: string): string {
  let units = 0;
  let kept = '';
  for (const character of name) {
    units += characterUnits(character);
    if (units > widest) break;
    kept += character;
  }
  return kept;
}

function validMemberUsername(name: string): boolean {
  const units = memberUsernameUnits(name);
  return (
    /^[A-Z0-9\u3400-\u4DBF\u4E00-\u9FFF]+$/.test(name) && !/^\d+$/.test(name) && units >= narrowest && units <= widest
  );
}

/** Digits alone are a user number or a staff account, never a name. */
export function usernameProblem(name: string): string {
  if (validMemberUsername(name)) return '';
  return /^\d+$/.test(name) ? '用户名不能全是数字' : '用户名须为 4–16 位中文、字母或数字';
}
