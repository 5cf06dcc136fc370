import type { DraftRestorer, EditorMode } from '../core/navigation/product-editor';
import type { ReadTimingSnapshot } from './read-times-trace/records';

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
  /** Counts a step that takes no request; its answer and its failure pass on. */
  measure<Result>(label: string, step: () => Promise<Result>): Promise<Result>;
  snapshot(): ReadTimingSnapshot;
}

export interface ProductReadTiming {
  begin(barcode: string, mode?: string): ProductReadTrace;
  capture(): ProductReadTrace | null;
  request(url: string, options?: { method?: string }): ReadTimingRequest;
  reset(): void;
}

/** The photo in the product editor. */
export interface ProductPhotoPanel {
  /** With `draft` the product doesn't exist in the database yet. */
  open(product: { barcode: string }, isCurrent: () => boolean, options?: { draft?: boolean }): void;
  openDraft(product: { barcode: string }, isCurrent: () => boolean): void;
  reset(): void;
  /** A photo is being taken, processed or sent. */
  busy(): boolean;
  captureDraft(): DraftRestorer;
  /** Photos from the gallery are taken care of for new products too. */
  readonly handlesNewProductGallery: true;
  /** As a JPEG file of the size in which photos are kept. */
  encode(source: HTMLImageElement | HTMLVideoElement | HTMLCanvasElement): Promise<Blob>;
}

/** A new product's photo as it is kept until the product exists. */
export interface OfflineProductImage {
  name: string;
  type: string;
  data_url: string;
  request_id: string;
}

export interface PhotoRetouchOptions {
  /** A JPEG file of the size in which photos are kept. */
  blob: Blob;
  product: { barcode: string };
  active: () => boolean;
  /** Called with each version that is chosen: the last one counts. */
  onSelect: (photo: Blob) => void;
  /** The photo is being cropped or turned. */
  onBusy?: (isBusy: boolean) => void;
  /** Whether the server may improve the photo; true when absent. */
  enhanceEnabled?: boolean;
}

export interface PhotoRetouch {
  /** Fills the container; the answer ends everything and empties it. */
  mount(container: HTMLElement, options: PhotoRetouchOptions): () => void;
  /** Shows a picture file to be retouched; null when the user cancels. Throws when it can't be read. */
  confirm(file: Blob | null | undefined, options: { active: () => boolean }): Promise<Blob | null>;
}

/** The menus of the phone's editor. */
export interface AndroidEditorDropdowns {
  /** From now on the menu is framed, placed and closed like the others. Without a list, all of the menu is its list. */
  attach(
    menu: HTMLElement | null,
    list: HTMLElement | null,
    title: string,
    anchor: () => HTMLElement | null,
    onClose: (restoreFocus: boolean) => void,
  ): void;
  /** Places an open menu at once. */
  position(menu: HTMLElement | null, anchor: HTMLElement | null): void;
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

/** A part of the phone's editor that is arranged as one. */
export interface EditorLayoutGroup {
  key: string;
  label: string;
  /** All that match in the editor's form belong to it. */
  selectors: string[];
  /** It can't be hidden. */
  locked?: boolean;
  /** In sixths of the row, the usual one first. */
  widths: number[];
}

/** A bar between the groups, with a text of the user's own. */
export interface EditorLayoutDivider {
  text: string;
  /** Of the letters, in pixels. */
  size: number;
  align: 'left' | 'center' | 'right';
  color: string;
  background: string;
}

export type KeptLayoutPreset = 'compact' | 'basic' | 'usd' | 'own';
/** `complete` is the editor as it comes. */
export type EditorLayoutPreset = KeptLayoutPreset | 'complete';

/** How an account has arranged the editor of this phone. */
export interface EditorLayoutRecord {
  version: 1;
  /** Else the editor stands as it comes, without what is hidden. */
  enabled: boolean;
  /** Groups and dividers. */
  order: string[];
  hidden: string[];
  widths: Record<string, number>;
  dividers?: Record<string, EditorLayoutDivider>;
  preset?: KeptLayoutPreset;
  previewCurrency: 'USD' | 'ARS';
}

export interface EditorLayoutCore {
  readonly groups: readonly EditorLayoutGroup[];
  /** Makes a whole layout out of anything. */
  normalize(record?: unknown): EditorLayoutRecord;
  preset(name: EditorLayoutPreset): EditorLayoutRecord;
  /** What is hidden in this mode of the editor. */
  effectiveHidden(record: unknown, mode: EditorMode): string[];
  /** Puts a group or divider before another one. */
  move(record: unknown, key: string, target: string): EditorLayoutRecord;
  normalizeDivider(divider?: unknown): EditorLayoutDivider;
}

/** The user's own arrangement of the phone's editor. */
export interface AndroidEditorLayout {
  /** Arranges the editor as it is stored. */
  apply(): void;
  /** Opens its settings. */
  open(): void;
  /** In which currency the user buys; null while the editor stands as it comes. */
  currency(): 'USD' | 'ARS' | null;
  /** Shows what is hidden when this field is, such as one that must be put right before the product can be saved. */
  reveal(field: Element): void;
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
    /** Whether a choice with this text and code is meant by what was typed. */
    VarnoAndroidEditorMatch?: (label: unknown, value: unknown, query: unknown) => boolean;
    VarnoAndroidEditorDropdowns?: AndroidEditorDropdowns;
    VarnoAndroidCategoryPicker?: AndroidCategoryPicker;
    VarnoAndroidEditorLayoutCore?: EditorLayoutCore;
    VarnoAndroidEditorLayout?: AndroidEditorLayout;
    VarnoAndroidEditorSkip?: AndroidEditorSkip;
    VarnoAndroidFocusPreference?: AndroidFocusPreference;
    VarnoProductReadTiming?: ProductReadTiming;
    /** Fills an element with the reading times in readable form. */
    VarnoReadableProductTiming?: {
      render(
        panel: HTMLElement,
        snapshot: ReadTimingSnapshot,
        versions?: { diagnosticVersion?: string; appVersion?: string },
      ): void;
    };
    VarnoProductPhoto?: ProductPhotoPanel;
    VarnoPhotoRetouch?: PhotoRetouch;
  }
}

declare module '../core/services' {
  interface Services {
    /** Lets the user of a phone point at the field in which products open. */
    chooseCursorField(): Promise<void>;
    /** On the phone: where the user arranges the product editor. */
    openEditorLayoutSettings(): Promise<void>;
  }
}
