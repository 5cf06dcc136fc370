import type { FeatureName } from '../../../contract/database';

/** Which page of an area opens when any text is asked for: one that exists and that the account may see. */

const salaryTargets = ['adjustment', 'payroll'] as const;
const rateTargets = ['ars', 'cny', 'ars-cny'] as const;
const salesTargets = ['documents', 'details', 'categories', 'tax-invoices'] as const;
const purchaseFeatures = [
  ['results', 'purchase_analysis'],
  ['history', 'purchase_analysis'],
  ['pdfCatalogs', 'purchase_management'],
  ['crawler', 'supplier_management'],
] as const satisfies readonly (readonly [page: string, needed: FeatureName])[];

export type SalaryTarget = (typeof salaryTargets)[number];
export type RateTarget = (typeof rateTargets)[number];
export type SalesTarget = (typeof salesTargets)[number];
export type PurchaseTarget = (typeof purchaseFeatures)[number][0];
export type TeamTarget = 'staff' | 'cashiers' | SalaryTarget;
/** Pages of the tools area; the exchange rates have three of their own. */
export type ToolsTarget = 'rate' | 'boxCalculator' | 'calendar' | 'priceTableImport' | 'scaleTracking' | 'productRisk';

/** A missing flag counts as allowed. */
export type FeatureFlags = Partial<Record<FeatureName, boolean>>;

function known<T extends string>(targets: readonly T[], wanted: string): T | undefined {
  return targets.find((target) => target === wanted);
}

export function salaryTarget(wanted: string): SalaryTarget {
  return known(salaryTargets, wanted) ?? 'adjustment';
}

export function rateTarget(wanted: string): RateTarget {
  return known(rateTargets, wanted) ?? 'ars';
}

export function salesTarget(wanted: string, features: FeatureFlags): SalesTarget {
  if (wanted === 'tax-invoices' && features.tax_invoice_query === false) return 'documents';
  return known(salesTargets, wanted) ?? 'documents';
}

/** Null when the account may see nothing of the purchase area. */
export function purchaseTarget(wanted: string, features: FeatureFlags): PurchaseTarget | null {
  const allowed = purchaseFeatures.filter(([, feature]) => features[feature] !== false).map(([target]) => target);
  return known(allowed, wanted) ?? allowed[0] ?? null;
}
