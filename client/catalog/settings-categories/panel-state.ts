import type {
  CategoryOrder,
  CategoryOrderRequest,
  CategoryRecord,
  CategoryUpdateRequest,
} from '../../../contract/catalog';
import type { Id } from '../../../contract/values';
import type { CategorySettingsContext } from '../services';
import { settingsScope } from '../settings-changes/scope';
import { isMapped } from './tree';

interface OpenEdit {
  /** As it was when it was opened. */
  record: CategoryRecord;
  scope: string;
  drawing: number;
}

interface CategoryPanel {
  context: CategorySettingsContext | null;
  records: CategoryRecord[];
  order: CategoryOrder | null;
  /** Raised by every new list. */
  drawing: number;
  /** Which database the list belongs to, and whose work this is. */
  scope: string;
  isOrderChanged: boolean;
  /** Until the list is read anew. */
  isOrderBlocked: boolean;
  /** An order, a category or a deletion is being saved. */
  isBusy: boolean;
  isRereading: boolean;
  edit: OpenEdit | null;
  /** Sent without an answer: it is sent again as it was. */
  keptSave: CategoryUpdateRequest | null;
  heldOrder: CategoryOrderRequest | null;
  selected: Id;
  unfolded: Set<Id>;
  /** The last success. It outlasts the reading of the list that follows. */
  done: string;
}

export const panel: CategoryPanel = {
  context: null,
  records: [],
  order: null,
  drawing: 0,
  scope: '',
  isOrderChanged: false,
  isOrderBlocked: false,
  isBusy: false,
  isRereading: false,
  edit: null,
  keptSave: null,
  heldOrder: null,
  selected: '',
  unfolded: new Set(),
  done: '',
};

export const scopeNow = (): string => settingsScope() || (panel.context?.resource_id ?? '');

export const isListCurrent = (): boolean => panel.context?.current() === true && scopeNow() === panel.scope;

export const isEditingOrBusy = (): boolean =>
  panel.isBusy || panel.isRereading || panel.edit !== null || panel.keptSave !== null;

export const canReorder = (): boolean =>
  isListCurrent() && !isEditingOrBusy() && !panel.isOrderBlocked && isMapped(panel.records, panel.order);

export const canSaveOrder = (): boolean =>
  !panel.isBusy && isListCurrent() && (panel.heldOrder !== null || (panel.isOrderChanged && canReorder()));

/** What began now is dropped once another list is shown. */
export function holdDrawing(): () => boolean {
  const { drawing } = panel;
  return () => panel.drawing === drawing && isListCurrent();
}

/** Something here would be lost, or is not settled yet. */
export const isCategoryWorkOpen = (): boolean => panel.isOrderChanged || panel.heldOrder !== null || isEditingOrBusy();

/** Its tax and profit belong to the category above it. */
export const isInherited = ({ parent_id, legacy_key }: CategoryRecord): boolean => Boolean(parent_id && legacy_key);
