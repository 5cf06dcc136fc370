import type { PosProduct } from '../../contract/editor';
import type { DraftRestorer } from '../saving/services';

/** One sending of a traced read. */
export interface ReadTimingAttempt {
  /** 0 when there was no reply. */
  status: number;
  duration: number;
  url: string;
  startedAt: number;
  fulfilledAt: number;
  budgetWait?: number;
  proxy?: string;
  serverTiming?: string;
  traceId?: string;
  serverVersion?: string;
}

/** What `api` reports about one request. Only reads that belong to the product being opened have the later members. */
export interface ReadTimingRequest {
  phase(label: string): void;
  end(failed?: boolean): void;
  markFetchStart?(): void;
  /** The address to send to, possibly with a mark by which the server's own times are found. */
  browserUrl?(url: string): string;
  attempt?(attempt: ReadTimingAttempt): void;
  server?(report: unknown): void;
}

/** How long the product being opened has taken so far. */
export interface ProductReadTrace {
  markPreview(): void;
  markCoreReady(): void;
  markSaveReady(): void;
  /** With the name of the copy that was shown in place of the database's product. */
  finish(source?: string): void;
}

export interface ProductReadTiming {
  begin(barcode: string, mode?: string): ProductReadTrace;
  capture(): ProductReadTrace | null;
  request(url: string, options?: { method?: string }): ReadTimingRequest;
  reset(): void;
}

/** The photo in the product editor. */
export interface ProductPhotoPanel {
  open(product: PosProduct, isCurrent: () => boolean): void;
  openDraft(product: { barcode: string }, isCurrent: () => boolean): void;
  /** A photo is being taken, processed or sent. */
  busy(): boolean;
  captureDraft(): DraftRestorer;
}

/** The phone's own input for the categories. */
export interface AndroidCategoryPicker {
  /** True when it takes the cursor in the place of this field. */
  focusPrimaryCategoryFromNext(next: HTMLElement): boolean;
  /** True when it brings the field into view itself; says when that is done, or given up. */
  alignPrimaryCategory(field: HTMLElement, settled?: () => void, gaveUp?: () => void): boolean;
}

/** Fields that a phone's user has struck out: Enter passes them over. */
export interface AndroidEditorSkip {
  isSkipped(field: Element): boolean;
}

/** The field that a phone's user wants to start in. */
export interface AndroidFocusPreference {
  resolve(): HTMLElement | null;
  open(): void;
  sync(): void;
}

export interface EditorCellDefinition {
  key: string;
  group: string;
  label: string;
  selectors: string[];
  shortcutKeys?: string[];
}

/** The cells of the editor that a user may hide. */
export interface ProductEditorVisibility {
  cellDefinitions: readonly EditorCellDefinition[];
  normalizeHiddenCells(list: unknown): string[];
  isShortcutHidden(shortcutKey: string, hidden: unknown): boolean;
  /** Hides these cells and shows the others; answers the cleaned list. */
  apply(root: ParentNode | null | undefined, hidden: unknown): string[];
}

declare global {
  interface Window {
    LumatraProductEditorVisibility?: ProductEditorVisibility;
    VarnoAndroidCategoryPicker?: AndroidCategoryPicker;
    VarnoAndroidEditorSkip?: AndroidEditorSkip;
    VarnoAndroidFocusPreference?: AndroidFocusPreference;
    VarnoProductReadTiming?: ProductReadTiming;
    VarnoProductPhoto?: ProductPhotoPanel;
  }
}
