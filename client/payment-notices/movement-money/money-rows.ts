import type { MPPaymentDetail } from '../../../contract/payment-notices';
import { exactMoney, isAmount, unconfirmed } from './amounts';
import { type DeductionsModel, deductionsModel } from './deductions';
import type { RefundModel } from './refund';
import { refundEntries } from './refund-entries';
import { awaitingRelease, type ReleaseModel } from './release';
import { taxLabel } from './tax-names';

type Payment = Partial<MPPaymentDetail>;

/** One line of the sum from what was paid to what arrived. */
export interface MoneyRow {
  readonly kind: 'gross' | 'fee' | 'deduction' | 'subtotal' | 'refund' | 'credit' | 'net';
  readonly label: string;
  /** In hundredths; what was taken away is below 0, and what isn't known null. */
  readonly minor: number | null;
  /** Said in place of an amount that isn't known. */
  readonly unknown?: string;
  readonly hint?: string;
  /** A line that the provider doesn't list. */
  readonly isInferred?: boolean;
}

interface MoneySum {
  readonly rows: readonly MoneyRow[];
  /** What arrived; of money paid out, and where that isn't known, what was paid. */
  readonly total: MoneyRow;
  /** Says what isn't known. */
  readonly note: string;
}

export const feeLabel = '手续费';

/** An amount that is known for sure to have been taken away. */
const taken = (minor: number | null): number | null => (minor === null ? null : 0 - minor);

/** "- $ 1,00" for what was taken away; a plus stands only before what came back. */
export function rowMoney({ kind, minor, unknown = unconfirmed }: MoneyRow, currency: unknown): string {
  if (minor === null) return unknown;
  const money = exactMoney(Math.abs(minor), /^[A-Z]{3}$/.test(String(currency)) ? currency : 'ARS');
  if (minor < 0) return `- ${money}`;
  return kind === 'credit' && minor > 0 ? `+ ${money}` : money;
}

const ratioHint = (ratio: string | null): string => (ratio ? `占付款金额 ${ratio}` : '比例暂无法计算');

function feeRows({ fee_minor }: Payment, fee: number | null): MoneyRow[] {
  // The provider says nothing at all of a fee: the note does.
  if (fee_minor === null || fee_minor === undefined) return [];
  return [{ kind: 'fee', label: feeLabel, minor: taken(fee) }];
}

function deductionRows({ lines, officialTaxTotal, officialTaxRatio }: DeductionsModel): MoneyRow[] {
  const rows = lines.map<MoneyRow>(({ label, amount, ratio, officialRate, source }) => ({
    kind: 'deduction',
    label,
    minor: 0 - amount,
    hint: `${ratioHint(ratio)}${officialRate ? `，法定税率 ${officialRate}` : ''}`,
    isInferred: source === 'inferred',
  }));
  const hasSubtotal = lines.filter(({ source }) => source === 'official').length > 1;
  if (hasSubtotal)
    rows.push({
      kind: 'subtotal',
      // Whoever adds up by hand must not take it away twice.
      label: '以上税费合计',
      minor: taken(officialTaxTotal),
      hint: ratioHint(officialTaxRatio),
    });
  return rows;
}

/** `grossLabel` says what was done. */
export function moneySum(payment: Payment, grossLabel: string, release: ReleaseModel | null): MoneySum {
  const model = deductionsModel(payment);
  const gross: MoneyRow = { kind: 'gross', label: grossLabel, minor: amountOf(payment) };
  if (!model) return plainSum(payment, gross);
  if (model.notCompleted)
    return {
      rows: [{ ...gross, label: '付款金额' }],
      total: { kind: 'net', label: '实际到账', minor: model.net ?? null, unknown: '待核对' },
      note: model.note,
    };
  if (model.refund) return refundSum(model, model.refund, refundEntries(payment).length <= 1);
  const isWaiting = release?.statusLabel === awaitingRelease;
  return {
    rows: [gross, ...feeRows(payment, model.fee), ...deductionRows(model)],
    total: isAmount(payment.net_minor)
      ? { kind: 'net', label: isWaiting ? '预计实收金额' : '实收金额', minor: payment.net_minor }
      : { ...gross, label: payment.status === 'approved' ? '付款总额' : '尚未到账的金额' },
    note: `${model.note}${isWaiting ? '这笔钱还没有到账，暂时不能使用。' : ''}`,
  };
}

/** The two sums of the phone's panels in one. */
function refundSum(model: DeductionsModel, refund: RefundModel, isOne: boolean): MoneySum {
  const changes = rowsOfRefund(refund, isOne);
  return {
    rows: [...rowsBeforeRefund(model), ...changes.slice(0, -1)],
    total: { kind: 'net', label: '退款后商户实收', minor: refund.netAfter },
    note: model.note,
  };
}

const amountOf = ({ amount_minor }: Payment): number | null => (isAmount(amount_minor) ? amount_minor : null);

/** Money paid out, or an income whose parts can't be added up. */
function plainSum({ direction, fee_minor, refunded_minor }: Payment, gross: MoneyRow): MoneySum {
  const rows = [gross];
  if (isAmount(fee_minor)) rows.push({ kind: 'fee', label: feeLabel, minor: 0 - fee_minor });
  if (isAmount(refunded_minor) && refunded_minor > 0)
    rows.push({ kind: 'refund', label: '已退款', minor: refunded_minor });
  return {
    rows,
    total: { ...gross, label: '付款总额' },
    note: direction === 'income' ? '官方给出的金额不完整，实收金额待确认。' : '',
  };
}

/** What had come in before something was given back. */
export function rowsBeforeRefund({ gross, fee, feeRatio, lines, refund }: DeductionsModel): MoneyRow[] {
  const taxes = lines.map<MoneyRow>(({ label, amount, ratio }) => ({
    kind: 'deduction',
    label,
    minor: 0 - amount,
    hint: ratioHint(ratio),
  }));
  const isUntold = taxes.length === 0 && refund?.originalTax === null;
  return [
    { kind: 'gross', label: '付款金额', minor: gross },
    { kind: 'fee', label: feeLabel, minor: taken(fee), hint: ratioHint(feeRatio) },
    ...taxes,
    ...(isUntold ? [{ kind: 'deduction', label: '税费明细', minor: null } as const] : []),
    { kind: 'net', label: '退款前商户实收', minor: refund?.netBefore ?? null },
  ];
}

/** What was given back, what the provider gave back of its own, and what that leaves. */
export function rowsOfRefund(
  { grossRefund, feeRefund, taxes, taxRefund, ...refund }: RefundModel,
  isOne: boolean,
): MoneyRow[] {
  const change = refund.complete ? refund.change : null;
  const direction = change !== null && change > 0 ? '增加' : '减少';
  return [
    { kind: 'refund', label: isOne ? '退款本金' : '累计退款本金', minor: taken(grossRefund) },
    { kind: 'credit', label: `${feeLabel}退回`, minor: feeRefund },
    ...(taxes.length > 0
      ? taxes.map<MoneyRow>((tax) => ({
          kind: 'credit',
          label: `${taxLabel(tax.name)}退回`,
          minor: tax.refunded_minor,
        }))
      : [{ kind: 'credit', label: '税费退回', minor: taxRefund } as const]),
    { kind: 'subtotal', label: `${isOne ? '本次' : '累计'}实收${direction}`, minor: change },
    { kind: 'net', label: '退款后商户实收', minor: refund.netAfter },
  ];
}
