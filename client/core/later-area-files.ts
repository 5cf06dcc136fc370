/**
 * Areas that the first screen does without, in the order in which they load once the page stands; whoever needs one
 * sooner gets it first. Each begins with the `start` of its file, and everything in that file's folder loads with it,
 * but for `pending.ts` and `state.ts`.
 */
export const laterAreas = {
  'batch-prices': 'client/inquiry/batch-retail/start.ts',
  team: 'client/team/start.ts',
  'barcode-reading': 'client/inquiry/barcode-reading/start.ts',
  'phone-copy-card': 'client/backup/copy-card/start.ts',
  'phone-copying': 'client/backup/copying/start.ts',
} as const;

export type LaterArea = keyof typeof laterAreas;
