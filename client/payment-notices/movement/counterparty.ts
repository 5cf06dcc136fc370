import type { MPPaymentDetail } from '../../../contract/payment-notices';
import { cleanText } from '../console-state/clean-text';

type Payment = Partial<MPPaymentDetail>;
export type Field = readonly [label: string, value: string];

const onlyNickname = ({ counterparty_name_source }: Payment): boolean =>
  cleanText(counterparty_name_source).endsWith('.nickname');

/** Who it really is; empty where only a nickname is known, which anybody may choose. */
export const partyName = (payment: Payment): string =>
  onlyNickname(payment) ? '' : cleanText(payment.counterparty_name, 300);

const partyNickname = (payment: Payment): string =>
  cleanText(payment.counterparty_nickname, 300) ||
  (onlyNickname(payment) ? cleanText(payment.counterparty_name, 300) : '');

/** Empty unless it has just so many digits: a number that lacks one would send money elsewhere. */
function digits(value: unknown, least: number, most = least): string {
  const text = cleanText(value);
  return /^\d+$/.test(text) && text.length >= least && text.length <= most ? text : '';
}

const taxField = ({ counterparty_tax_id, counterparty_tax_id_type = '' }: Payment): Field => {
  const isNamed = ['CUIT', 'CUIL'].includes(counterparty_tax_id_type);
  return [counterparty_tax_id_type, isNamed ? digits(counterparty_tax_id, 11) : ''];
};
const cvuField = ({ counterparty_cvu }: Payment): Field => ['CVU', digits(counterparty_cvu, 22)];
const cbuField = ({ counterparty_cbu }: Payment): Field => ['CBU', digits(counterparty_cbu, 22)];
const given = (fields: readonly Field[]): Field[] => fields.filter(([, value]) => value);

/** What else is known of who paid by a code, or was paid. */
export function partyFields(payment: Payment): Field[] {
  const nickname = partyNickname(payment);
  return given([
    ['昵称', nickname === partyName(payment) ? '' : nickname],
    ['账户标识', cleanText(payment.counterparty_identifier, 300)],
    taxField(payment),
    cvuField(payment),
    cbuField(payment),
    ['Alias', cleanText(payment.counterparty_alias, 80)],
  ]);
}

/** The lines of the other party's account in a transfer. They say also what is missing: it is what one checks by. */
export function accountLines(payment: Payment): string[] {
  const [taxType, taxId] = taxField(payment);
  const keys = given([cvuField(payment), cbuField(payment)]);
  const lines = given([
    ['昵称', cleanText(partyNickname(payment), 80)],
    ['用户编号', digits(payment.counterparty_id, 1, 30)],
    ['Alias', cleanText(payment.counterparty_alias, 80)],
    [taxType, taxId],
  ]).map(lineText);
  if (!taxId) lines.push('CUIT/CUIL 未提供');
  lines.push(...(keys.length > 0 ? keys.map(lineText) : ['CVU/CBU 未提供']));
  const account = digits(payment.counterparty_identifier, 1, 34);
  if (account) lines.push(lineText(['账户号码', account]));
  return lines;
}

const lineText = ([label, value]: Field): string => `${label}：${value}`;
