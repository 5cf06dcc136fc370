/** From a full-width sign to the plain one. */
const width = '！'.charCodeAt(0) - '!'.charCodeAt(0);

/** "１４６０，５０" as "1460,50": what a Chinese keyboard writes means what the same key of another one means. */
export function plainSigns(text: string): string {
  return text.replace(/[！-～]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - width)).replace(/[。｡]/g, '.');
}

/** What may stand beside a number, without blanks: "$ 1.460", "US$ 12,5", "21 %". */
export function bareNumber(text: string): string {
  return plainSigns(text)
    .replace(/\s/g, '')
    .replace(/^(?:US\$|\$|ARS)/i, '')
    .replace(/(?:US\$|\$|ARS|%)$/i, '');
}

/** Whether a sign stands there that no number has, nor anything beside it. */
export const hasForeignSign = (text: string): boolean =>
  /[^\d\s.,+\-$%]/.test(plainSigns(text).replace(/US(?=\$)|ARS/gi, ''));
