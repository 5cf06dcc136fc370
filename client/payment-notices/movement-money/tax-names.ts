import { withoutAccents } from '../../core/values/folded-name';

const grossIncome = (scheme = ''): string => `营业税预扣（IIBB${scheme && ` · ${scheme}`}）`;

/** The first that fits: the provinces' schemes are named beside the tax that they collect. */
const names: readonly (readonly [RegExp, string])[] = [
  [/\bsirtac\b/, grossIncome('SIRTAC')],
  [/\bsircupa\b/, grossIncome('SIRCUPA')],
  [/\bsircreb\b/, grossIncome('SIRCREB')],
  [/\b(?:iibb|ingresos\s+brutos)\b/, grossIncome()],
  [/\b(?:iva|vat)\b/, '增值税预扣（IVA）'],
  [/ganancias/, '所得税预扣（Ganancias）'],
  [/debitos.*creditos|creditos.*debitos/s, '账户收支税预扣'],
];

/** What the provider calls a tax, in the shopkeeper's words. */
export function taxLabel(name: string): string {
  const plain = withoutAccents(name).toLowerCase().replace(/[_/-]/g, ' ');
  return names.find(([pattern]) => pattern.test(plain))?.[1] ?? '其他税费预扣';
}
