import type { Percent } from '../../../contract/values';

export interface TaxPercentView {
  readonly display: string;
  readonly warning: boolean;
  /** Empty when there is nothing to warn about. */
  readonly reason: string;
}

interface Reasons {
  readonly missing: string;
  readonly above: string;
  readonly below: string;
}

const mostWithoutWarning = 15;

const twoDecimals = new Intl.NumberFormat('en-US', {
  minimumFractionDigits: 2,
  maximumFractionDigits: 2,
  signDisplay: 'negative',
});

const percentView =
  ({ missing, above, below }: Reasons) =>
  (value?: Percent | null): TaxPercentView => {
    if (value === null || value === undefined || !Number.isFinite(value))
      return { display: '—', warning: true, reason: missing };
    const reason = value > mostWithoutWarning ? above : value < 0 ? below : '';
    return { display: `${twoDecimals.format(value)}%`, warning: reason !== '', reason };
  };

/** How far the tax on the shop's own sales lies above that of its purchases. */
export const taxDifferencePercentView = percentView({
  missing: '填写进项税额后才能对比',
  above: '销项税额比进项税额高出15%以上，请核对进项发票是否录全',
  below: '销项税额低于进项税额，请核对收银税票和进项发票',
});

/** How far the shop's own invoices lie above what reached the bank. */
export const bankDepositPercentView = percentView({
  missing: '填写银行入账后才能对比',
  above: '销项票比银行入账高出15%以上，请核对入账是否填全，以及现金销售',
  below: '销项票低于银行入账，请核对是否有收款没有开票',
});
