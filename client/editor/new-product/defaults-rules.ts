/*
 * Makes short names and checks them by the width they take in print. generate shortens the
 * product's name until quantity and unit fit behind it, then sends the result through validate,
 * which measures it with bytes. Whatever can't be used is thrown as an error with a text for the
 * user. The margin and name rules keep no state: they read the one from createState, which the
 * caller updates.
 */
import type { NewProductDefaultsRules, NewProductDefaultsState } from '../inner-services';
import type { EditorMode } from '../services';

/** The short name of a product, which receipts print, and what a new product gets without being asked. */

const printedWidth = 64;
/**
 * In characters, quantity and unit included. Even 19 characters of two bytes are 38, well below
 * the 64 bytes that may be printed.
 */
const generatedLength = 19;

const messages = {
  missing: '商品简称用于打印小票，请填写商品简称。',
  notGenerated: '暂时无法自动生成商品简称，请手动填写。商品简称用于打印小票。',
  unprintable: (character: string) => `商品简称用于打印小票，小票打印不出“${character}”，请换一个字。`,
  invalid: '商品简称用于打印小票，不能有换行、制表符等看不见的字符。',
  tooLong: '商品简称用于打印小票，最多 32 个汉字或 64 个字母，请缩短。',
  quantity: '规格不是大于 0 的数字，无法生成商品简称。商品简称用于打印小票。',
  unitTooLong: '规格和单位太长，无法生成商品简称，请手动填写。商品简称用于打印小票。',
};

/**
 * Filled at the first character outside ASCII and kept, since it takes thousands of decodings.
 */
let printable: Set<string> | null = null;

/** Every character that the receipt printer's Chinese code page has two bytes for. */
function printableCharacters(): Set<string> {
  if (printable) return printable;
  // `fatal` makes a pair without a meaning throw. Otherwise it would yield the replacement
  // character, which would then count as printable.
  const decoder = new TextDecoder('gbk', { fatal: true });
  printable = new Set();
  for (let lead = 0x81; lead <= 0xfe; lead += 1) {
    for (let trail = 0x40; trail <= 0xfe; trail += 1) {
      if (trail === 0x7f) continue;
      try {
        const character = decoder.decode(Uint8Array.of(lead, trail));
        if (character.length === 1) printable.add(character);
      } catch {
        // these two bytes stand for nothing
      }
    }
  }
  return printable;
}

function characterWidth(character: string): number {
  if (character < '\u0080') return 1;
  if (!printableCharacters().has(character)) throw new Error(messages.unprintable(character));
  return 2;
}

/** In bytes, as the printer counts: two for a Chinese character. */
function bytes(text: string): number {
  let width = 0;
  // Goes by whole characters, not UTF-16 halves, so an emoji is named complete in the error.
  for (const character of text) width += characterWidth(character);
  return width;
}

function validate(text: unknown): string {
  const name = String(text ?? '').trim();
  if (!name) throw new Error(messages.missing);
  // Comes before the width, where a tab would pass as an ordinary character of one byte.
  if (/[\p{Cc}\p{Cf}\p{Cs}\p{Co}\p{Cn}]/u.test(name)) throw new Error(messages.invalid);
  if (bytes(name) > printedWidth) throw new Error(messages.tooLong);
  return name;
}

/** "007.50" as 7.5; empty when no quantity is given. */
function quantityText(quantity: unknown): string {
  const text = String(quantity ?? '').trim();
  if (!text) return '';
  // The pattern refuses 1e3 and -1, which Number would accept; `whole` is then empty.
  const [, whole = '', decimals = ''] = /^(\d+)(?:\.(\d+))?$/.exec(text) ?? [];
  // A very long row of digits fits the pattern but becomes Infinity, and is refused below.
  const number = Number(text);
  if (!whole || !Number.isFinite(number) || number <= 0) throw new Error(messages.quantity);
  // 2.250 becomes 2.25, and 7.00 loses its point as well. The last zero before the point stays, as
  // in 0.5.
  const written = decimals.replace(/0+$/, '');
  return `${whole.replace(/^0+(?=\d)/, '')}${written && `.${written}`}`;
}

/** "Aceite de oliva", 500, "ml" as ACEITE DE OLI*500ML. */
function generate(name: string, quantity: unknown = '', unit = ''): string {
  const base = name
    .trim()
    .replace(/\s+/g, ' ')
    .replace(/[a-z]/g, (letter) => letter.toUpperCase());
  if (!base) throw new Error(messages.notGenerated);
  const amount = quantityText(quantity);
  const suffix = amount && `*${amount}${unit.trim().toUpperCase()}`;
  // *500ML takes 6 of the 19 characters, so 13 are left for ACEITE DE OLI.
  const room = generatedLength - [...suffix].length;
  if (room <= 0) throw new Error(messages.unitTooLong);
  return validate([...base].slice(0, room).join('') + suffix);
}

const createState = (mode: EditorMode): NewProductDefaultsState => ({ mode, marginManual: false, nameManual: false });

export const newProductDefaults: NewProductDefaultsRules = {
  bytes,
  validate,
  generate,
  createState,
  // In a new product without a default margin the field is emptied, whatever stood there.
  margin: ({ mode, marginManual }, defaultMargin, current) =>
    mode !== 'create' || marginManual ? current : (defaultMargin ?? ''),
  name: ({ mode, nameManual }, current, name, quantity, unit) =>
    mode !== 'create' || nameManual ? current : generate(name, quantity, unit),
};
