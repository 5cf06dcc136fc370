export interface ContactMethod {
  readonly key: string;
  readonly label: string;
  readonly placeholder: string;
  readonly inputMode: string;
  readonly symbol: string;
  /** Absent where any text may be right. */
  readonly form?: { readonly pattern: RegExp; readonly problem: string };
}

export const contactMethods: readonly ContactMethod[] = [
  {
    key: 'whatsapp',
    label: 'WhatsApp',
    placeholder: '请输入 WhatsApp 号码',
    inputMode: 'numeric',
    symbol: 'W',
    form: { pattern: /^\d{9,13}$/, problem: 'WhatsApp 号码是 9 到 13 位数字，不带加号、空格和横线。' },
  },
  { key: 'wechat', label: '微信', placeholder: '请输入微信号', inputMode: 'text', symbol: '微' },
  {
    key: 'email',
    label: '邮箱',
    placeholder: '请输入邮箱地址',
    inputMode: 'email',
    symbol: '@',
    form: { pattern: /^[^\s@]+@[^\s@.]+(\.[^\s@.]+)+$/, problem: '邮箱地址不完整，例如 tienda@correo.com。' },
  },
];

/** Before one is chosen. */
export const anyContact = { label: '选择方式', placeholder: '请输入联系方式', inputMode: 'text' } as const;

/** What is wrong with a trimmed contact that isn't empty; empty when nothing is. */
export const contactProblem = ({ form }: ContactMethod, contact: string): string =>
  !form || form.pattern.test(contact) ? '' : form.problem;
