/**
 * Areas that the first screen does without, in the order in which they load once the page stands; whoever needs one
 * sooner gets it first. Each begins with the `start` of its file, and everything in that file's folder loads with it,
 * but for `pending.ts` and `state.ts`; so do folders whose names go on from its name: `camera/` and `camera-start/`.
 */
export const laterAreas = {
  // Before whoever shows what it keeps
  'roster-copy': 'client/team/roster-copy/start.ts',
  cashiers: 'client/cashier/start.ts',
  checkout: 'client/checkout/start.ts',
  'till-keys': 'client/catalog/till-keys/start.ts',
  'products-from-copy': 'client/editor/phone/start.ts',
  'copy-first': 'client/backup/copy-first/start.ts',
  'batch-prices': 'client/inquiry/batch-retail/start.ts',
  'batch-changes': 'client/catalog/batch-changes/start.ts',
  'linked-prices': 'client/catalog/linked-prices/start.ts',
  'catalogue-settings': 'client/catalog/settings/start.ts',
  'price-table': 'client/catalog/price-table/start.ts',
  'label-design': 'client/label-design/start.ts',
  labels: 'client/label-print/start.ts',
  sales: 'client/sales/start.ts',
  'payment-notices': 'client/payment-notices/start.ts',
  team: 'client/team/start.ts',
  account: 'client/team/account/start.ts',
  'barcode-reading': 'client/inquiry/barcode-reading/start.ts',
  camera: 'client/inquiry/camera/start.ts',
  'phone-inquiry-settings': 'client/inquiry/phone-settings/start.ts',
  'phone-help': 'client/inquiry/phone-help/start.ts',
  'hardware-scans': 'client/inquiry/hardware-scans/start.ts',
  promotions: 'client/promotions/start.ts',
  'kept-changes': 'client/saving/draft-sync/start.ts',
  'new-products': 'client/saving/new-products/start.ts',
  'phone-copy-card': 'client/backup/copy-card/start.ts',
  'phone-copying': 'client/backup/copying/start.ts',
  'compatible-copy': 'client/backup/compatible-copy/start.ts',
  'fee-calculator': 'client/editor/fees/start.ts',
  'product-photos': 'client/editor-layout/photos/start.ts',
  'photo-view': 'client/editor-layout/photo-view/start.ts',
  'photo-retouch': 'client/editor-layout/retouch/start.ts',
  'cursor-choice': 'client/editor-layout/cursor-choice/start.ts',
  'editor-layout-settings': 'client/editor-layout/layout-settings/start.ts',
  'colour-palette': 'client/editor-layout/palette/start.ts',
  'read-times': 'client/editor-layout/read-times/start.ts',
  'phone-saves': 'client/saving/entry/start.ts',
  dollars: 'client/purchase/dollars/start.ts',
  purchase: 'client/purchase/start.ts',
  suppliers: 'client/purchase/suppliers/start.ts',
  'supplier-items': 'client/purchase/item-search/start.ts',
  'supplier-codes': 'client/purchase/codes/start.ts',
  calculators: 'client/tools/start.ts',
  calendar: 'client/calendar/start.ts',
  payroll: 'client/payroll/start.ts',
  'scale-labels': 'client/tools/scale-labels/start.ts',
  warnings: 'client/tools/warnings/start.ts',
  release: 'client/release/start.ts',
  storage: 'client/database/storage/start.ts',
  tutorial: 'client/ui/tutorial/start.ts',
} as const;

export type LaterArea = keyof typeof laterAreas;

/** Rooms that load with an area although their names don't go on from its folder's. */
export const furtherRooms: { readonly [area in LaterArea]?: readonly string[] } = {
  checkout: ['client/ui/masked-input', 'client/core/cart-prices'],
  promotions: ['client/ui/masked-input', 'client/core/cart-prices'],
  'phone-saves': [
    'client/saving/queue',
    'client/saving/executor',
    'client/saving/pending-saves',
    'client/saving/staged',
  ],
  suppliers: [
    'client/purchase/supplier-groups',
    'client/purchase/supplier-section',
    'client/purchase/supplier-picker',
    'client/purchase/code-fill',
  ],
  'new-products': [
    'client/saving/new-product-fields',
    'client/saving/new-product-journal',
    'client/saving/new-product-sync',
  ],
};
