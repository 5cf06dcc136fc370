import { barcodeOf, editorForm, isEditorOpen } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { isPresentPlace } from '../../core/sessions/product-place';
import { state } from '../../core/state';
import type { AndroidDeferredSave } from '../services';

/** Whether a change of the open product is kept on the phone, and whether it can be. */

export type StagingContext = NonNullable<ReturnType<typeof services.deferredProductEditContext>>;

/** The copy couldn't be checked against the database, or holds a change that the database hasn't got. */
const phasesWithoutDatabase: readonly (string | undefined)[] = ['local', 'failed'];

/** One at a time. */
let isKeeping = false;
/** What was last kept from this editor, or was to be. */
let kept: (Pick<StagingContext, 'scope' | 'epoch'> & { barcode: string }) | null = null;

/** Null when there is nothing that a change could later be compared with. */
export function stagingContext(): StagingContext | null {
  const form = editorForm();
  if (!isEditorOpen() || form?.dataset.mode !== 'edit') return null;
  const context = services.deferredProductEditContext();
  const isOpenProduct = String(context?.base.barcode) === barcodeOf(form);
  return context && isOpenProduct && isPresentPlace(context.scope) ? context : null;
}

/** The editor still shows what was kept. */
export function isOpenStill({ scope, epoch, barcode }: NonNullable<typeof kept>): boolean {
  return (
    isEditorOpen() && barcodeOf(editorForm()) === barcode && isPresentPlace(scope) && stagingContext()?.epoch === epoch
  );
}

export const shouldStage: AndroidDeferredSave['shouldStage'] = () => {
  const { mode, productLoaded, keptDraft, offlineDraft, backupFirstPhase } = editorForm()?.dataset ?? {};
  // A change that the phone keeps by itself goes on being changed there.
  if (mode !== 'edit' || keptDraft === 'true') return false;
  return (
    productLoaded !== 'true' ||
    offlineDraft === 'true' ||
    phasesWithoutDatabase.includes(backupFirstPhase) ||
    window.VarnoProductSaveQueueUI?.context()?.online === false
  );
};

const waitsForEarlierSave = (): boolean =>
  window.VarnoProductSaveQueueUI?.blocked('edit', barcodeOf(editorForm())) === true;

export const canStage: AndroidDeferredSave['canStage'] = () =>
  !isKeeping &&
  state.posEditorSavePending !== true &&
  editorForm()?.dataset.backupFirstPhase !== 'blocked' &&
  window.VarnoProductSaveQueueUI?.available() === true &&
  !waitsForEarlierSave() &&
  stagingContext() !== null;

/** Stands beside keys that can't be pressed. */
export const obstacle: AndroidDeferredSave['obstacle'] = () => {
  if (!isEditorOpen() || !shouldStage()) return '';
  if (editorForm()?.dataset.backupFirstPhase === 'blocked') return '这件商品现在不能修改，请关闭后重新查询';
  if (waitsForEarlierSave()) return '上次的修改还没同步，同步后才能再改';
  return stagingContext() ? '' : '现在连不上商品数据库，联网后再保存';
};

export const sync: AndroidDeferredSave['sync'] = () => {
  if (!isEditorOpen()) {
    kept = null;
    return;
  }
  const { offlineCreate, offlineDraft, productLoaded } = editorForm()?.dataset ?? {};
  const busy = isKeeping || state.posEditorSavePending === true;
  const staging = shouldStage();
  window.VarnoAndroidProductActions?.sync({
    staging: staging || offlineCreate === 'true' || offlineDraft === 'true',
    allowed: staging ? canStage() : productLoaded === 'true',
    busy,
  });
};

export const protectsInputs: AndroidDeferredSave['protectsInputs'] = () => kept !== null && isOpenStill(kept);

/** Until `keep` settles nobody else saves the editor, and from then on nobody else writes into it. */
export async function whileKeeping<Result>(
  product: NonNullable<typeof kept>,
  keep: () => Promise<Result>,
): Promise<Result> {
  kept = product;
  isKeeping = true;
  state.posEditorSavePending = true;
  sync();
  try {
    return await keep();
  } finally {
    isKeeping = false;
    state.posEditorSavePending = false;
    sync();
  }
}
