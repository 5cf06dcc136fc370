import {
  type ChargeSource,
  chargeSources,
  type MPPaymentDetail,
  type MPTaxLine,
} from '../../../contract/payment-notices';
import { amountOrNull, isAmount, percentText, sumOf } from './amounts';
import { mostCharges, type RefundModel, refundModel } from './refund';
import { taxLabel } from './tax-names';

type DeductionOrigin = 'official' | 'inferred' | 'subtotal';

interface DeductionLine {
  readonly label: string;
  /** As the provider writes it. */
  readonly name: string;
  readonly amount: number;
  /** Of the whole payment. */
  readonly ratio: string | null;
  readonly source: DeductionOrigin;
  /** What the law says, where the provider tells it. */
  readonly officialRate: string | null;
}

/** What was kept of an income. Whatever isn't known is null, never 0. */
export interface DeductionsModel {
  readonly gross: number;
  readonly fee: number | null;
  readonly feeKnown: boolean;
  readonly feeRatio: string | null;
  readonly lines: readonly DeductionLine[];
  readonly officialTaxTotal: number | null;
  readonly officialTaxRatio: string | null;
  /** What was kept beyond the fee. */
  readonly residual: number | null;
  /** More was kept than the taxes that the provider names, so the last line is the rest. */
  readonly inferred: boolean;
  /** The taxes that the provider names are more than what it has kept. */
  readonly discrepancy: boolean;
  readonly note: string;
  readonly refund: RefundModel | null;
  /** Refused or cancelled: nothing has come in. */
  readonly notCompleted?: true;
  readonly net?: 0 | null;
}

const notes = {
  refund: '退款前后的金额已经和官方记录核对一致。',
  openRefund: '官方还没有给出全部退款明细，标为“待确认”的金额以官方账单为准。',
  discrepancy: '官方列出的税费和实收金额对不上，差额请以官方账单为准。',
  inferred: '“其他扣款”是按付款金额减去手续费、税费和实收金额算出来的，官方还没有列出名称。',
  open: '这笔付款还没有完成，能收到多少以官方结算为准。',
  disputed: '付款人提出了争议，结果出来以前这笔钱可能会退回。',
  chargedBack: '付款人已向银行拒付，这笔钱没有留在账户里。',
  exact: '付款金额减去以上扣款，就是实收金额。',
} as const;

const taxSources: readonly ChargeSource[] = Object.values(chargeSources);

function isTaxLine(line: Partial<MPTaxLine> | null): line is MPTaxLine {
  return (
    typeof line?.name === 'string' &&
    isAmount(line.amount_minor) &&
    line.source !== undefined &&
    taxSources.includes(line.source)
  );
}

const rateText = (rate: unknown): string | null =>
  typeof rate === 'string' && /^\d+(?:\.\d{1,8})?$/.test(rate) && Number(rate) <= 100 ? `${rate}%` : null;

function taxLines(payment: Partial<MPPaymentDetail>, refund: RefundModel | null): DeductionLine[] {
  const itemised = Array.isArray(payment.tax_lines) ? payment.tax_lines.slice(0, mostCharges).filter(isTaxLine) : [];
  const taxes = refund
    ? refund.taxes.map(({ name, original_minor }) => ({ name, amount: original_minor, rate: null }))
    : itemised.map((line) => ({ name: line.name, amount: line.amount_minor, rate: line.official_rate_percent }));
  return taxes.map(({ name, amount, rate }) => ({
    label: taxLabel(name),
    name: name.slice(0, 160),
    amount,
    ratio: percentText(amount, payment.amount_minor),
    source: 'official',
    officialRate: rateText(rate),
  }));
}

/** Only of money that has arrived, and stayed, is it certain that what is missing was kept. */
function residualOf(payment: Partial<MPPaymentDetail>, gross: number, fee: number | null): number | null {
  const { status, refunded_minor, net_minor } = payment;
  return status === 'approved' && !refunded_minor && fee !== null && isAmount(net_minor)
    ? gross - fee - net_minor
    : null;
}

function noteOf({ status, net_minor }: Partial<MPPaymentDetail>, fee: number | null): string {
  if (status === 'charged_back') return notes.chargedBack;
  if (status === 'in_mediation') return notes.disputed;
  if (status !== 'approved') return notes.open;
  const missing = [...(fee === null ? ['手续费'] : []), ...(isAmount(net_minor) ? [] : ['实收金额'])];
  return missing.length > 0 ? `官方还没有给出${missing.join('和')}，请以官方账单为准。` : notes.exact;
}

function notCompleted({ status, net_minor }: Partial<MPPaymentDetail>, gross: number): DeductionsModel {
  const outcome = status === 'rejected' ? '失败' : '已取消';
  return {
    gross,
    fee: null,
    feeKnown: false,
    feeRatio: null,
    lines: [],
    officialTaxTotal: null,
    officialTaxRatio: null,
    residual: null,
    inferred: false,
    discrepancy: false,
    note: `这笔付款${outcome}，没有手续费和税费。${net_minor === 0 ? '' : '官方还没有确认实际到账金额。'}`,
    refund: null,
    notCompleted: true,
    net: net_minor === 0 ? 0 : null,
  };
}

/** The fee, when the provider has really told it: it sends 0 also for one that it hasn't settled yet. */
export function knownFee({ fee_known, fee_minor }: Partial<MPPaymentDetail>): number | null {
  const isKnown = typeof fee_known === 'boolean' ? fee_known : isAmount(fee_minor) && fee_minor > 0;
  return isKnown ? amountOrNull(fee_minor) : null;
}

/** Null for money paid out, and where the amounts can't be added up. */
export function deductionsModel(payment: Partial<MPPaymentDetail> | null | undefined): DeductionsModel | null {
  if (payment?.direction !== 'income' || !isAmount(payment.amount_minor)) return null;
  const gross = payment.amount_minor;
  if (payment.status === 'rejected' || payment.status === 'cancelled') return notCompleted(payment, gross);

  const ownFee = knownFee(payment);
  const refund = refundModel(payment, ownFee);
  const fee = refund?.fee ?? ownFee;
  const lines = taxLines(payment, refund);
  const officialTaxTotal = sumOf(lines.map(({ amount }) => amount));
  if (officialTaxTotal === null) return null;

  const residual = residualOf(payment, gross, fee);
  const unnamed = residual === null ? 0 : residual - officialTaxTotal;
  if (unnamed > 0) lines.push(inferredLine(unnamed, gross));
  return {
    gross,
    fee,
    feeKnown: fee !== null || payment.fee_known === true,
    feeRatio: percentText(fee, gross),
    lines,
    officialTaxTotal,
    officialTaxRatio: percentText(officialTaxTotal, gross),
    residual,
    inferred: unnamed > 0,
    discrepancy: unnamed < 0,
    note: refund ? notes[refund.complete ? 'refund' : 'openRefund'] : differenceNote(unnamed) || noteOf(payment, fee),
    refund,
  };
}

const inferredLine = (amount: number, gross: number): DeductionLine => ({
  label: '其他扣款（待确认）',
  name: '',
  amount,
  ratio: percentText(amount, gross),
  source: 'inferred',
  officialRate: null,
});

function differenceNote(unnamed: number): string {
  if (unnamed === 0) return '';
  return unnamed > 0 ? notes.inferred : notes.discrepancy;
}
