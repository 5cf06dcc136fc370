import type { FundingSource, MPLabels, PaymentChannel, PaymentStatus } from '../../../contract/payment-notices';

/** What a person should look for himself stands last, and has no name of its own to choose it by. */
export const channelLabels: Readonly<Record<PaymentChannel, string>> = {
  transfer: '转账',
  point: '刷卡机',
  qr: '二维码',
  pix: 'Pix',
  payment_link: '付款链接',
  checkout: '线上结账',
  point_tap: '手机感应收款',
  online: '线上收款',
  unknown: '待确认',
};

export const fundingLabels: Readonly<Record<FundingSource, string>> = {
  bank_account: '银行账户',
  account_money: 'MP钱包',
  credit_card: '信用卡',
  debit_card: '现金卡',
  prepaid_card: '预付卡',
  mercado_cards: 'MP银行卡',
  consumer_credits: 'MP信用额度',
  other_wallet: '其他钱包余额',
  unknown: '待确认',
};

/** The provider's own word for the method, where it isn't that of the money's source. */
export const methodOf = (source: FundingSource): string => (source === 'bank_account' ? 'bank_transfer' : source);

export const methodLabels: MPLabels = Object.fromEntries(
  Object.entries(fundingLabels).map(([source, label]) => [methodOf(source as FundingSource), label]),
);

export const statusLabels: Readonly<Record<PaymentStatus, string>> = {
  approved: '成功',
  pending: '处理中',
  in_process: '处理中',
  authorized: '待扣款',
  in_mediation: '争议中',
  rejected: '失败',
  cancelled: '已取消',
  refunded: '已退款',
  charged_back: '已拒付',
};

const statusesNamed = (label: string): string[] =>
  Object.entries(statusLabels).flatMap(([status, name]) => (name === label ? status : []));

/** To choose from: statuses of the same name are one choice, whose codes stand side by side. */
export const statusChoices: MPLabels = Object.fromEntries(
  Object.values(statusLabels).map((label) => [statusesNamed(label).join(','), label]),
);
