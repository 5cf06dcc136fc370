import type { FeatureName } from '../../../contract/database';

/** Which page of an area opens when any text is asked for: one that exists and that the account may see. */

export type ManagementTarget = 'profile' | 'system' | 'catalog' | 'referenceSources' | 'tutorial';
export type PurchaseTarget = 'results' | 'pdfCatalogs' | 'crawler' | 'history';
export type TeamTarget = 'staff' | 'cashiers' | 'adjustment' | 'payroll';
export type SalaryTarget = 'adjustment' | 'payroll';
export type SalesTarget = 'documents' | 'details' | 'categories' | 'tax-invoices';

/** Pages of the tools area; the exchange rates have three of their own. */
export type ToolsTarget = 'rate' | 'boxCalculator' | 'calendar' | 'priceTableImport' | 'scaleTracking' | 'productRisk';
export type RateTarget = 'ars' | 'cny' | 'ars-cny';

/** A missing flag counts as allowed. */
export type FeatureFlags = Partial<Record<FeatureName, boolean>>;

const managementTargets: readonly ManagementTarget[] = ['profile', 'system', 'catalog', 'referenceSources', 'tutorial'];
const salaryTargets: readonly SalaryTarget[] = ['adjustment', 'payroll'];
const rateTargets: readonly RateTarget[] = ['ars', 'cny', 'ars-cny'];
const salesTargets: readonly SalesTarget[] = ['documents', 'details', 'categories', 'tax-invoices'];
const purchaseFeatures: readonly (readonly [PurchaseTarget, FeatureName])[] = [
  ['results', 'purchase_analysis'],
  ['history', 'purchase_analysis'],
  ['pdfCatalogs', 'purchase_management'],
  ['crawler', 'supplier_management'],
];

function known<T extends string>(targets: readonly T[], wanted: string): T | undefined {
  return targets.find((target) => target === wanted);
}

export function managementTarget(wanted: string): ManagementTarget {
  if (wanted === 'account' || wanted === 'version') return 'profile';
  return known(managementTargets, wanted) ?? 'system';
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
