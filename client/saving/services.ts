import type { OfflineAuthorizationLease } from '../../contract/core';
import type { PosProductMetadata } from '../../contract/editor';
import type { InquiryRow } from '../../contract/inquiry';
import type { PosProductFields, PosProductSaveReply } from '../../contract/saving';
import type { Id } from '../../contract/values';
import type { DatabaseBackupScope } from '../backup/services';
import type { OfflineProductDraft } from '../core/host/bridges';
import type { DraftRestorer } from '../core/navigation/product-editor';
import type { ProjectedDatabaseResource } from '../database/services';
import type { CopiedProduct, EditorMode, OnlineProductBase } from '../editor/services';
import type { InquiryEditorReturn } from '../inquiry/services';
import type { StagedPrint } from '../label-print/services';
import type { CategoryBinding, CategoryList } from './field-values';
import type { ProductSaveJob, SaveRequest, StagedProductEdit } from './queue/job';
import type { ProductSaveQueue, ReadForPreparation } from './queue/services';

/** Whose saves the phone's queue holds. */
export interface SaveQueueContext {
  identity: string;
  scope: string;
  editorScope: string;
  online: boolean;
}

/** Whose changes of products the phone keeps. */
export interface OfflineProductDraftScope {
  resource: ProjectedDatabaseResource;
  lease: OfflineAuthorizationLease;
}

export interface OfflineProductDraftContext extends OfflineProductDraftScope {
  metadata: PosProductMetadata;
}

/** A kept change beside the waiting saves. */
export interface PendingProductDraft {
  request_id: Id;
  barcode: string;
  name: string;
  status: OfflineProductDraft['status'];
  reason?: string;
}

/** Whose products may be created without the database. */
export interface OfflineNewProductScope extends DatabaseBackupScope {
  key: string;
}

export type { DraftRestorer } from '../core/navigation/product-editor';

/** What the product editor goes back to when a draft is opened again. */
export interface ProductDraftContext {
  inquiryEditorReturn: InquiryEditorReturn | null | undefined;
  onlineProductDraftBase: OnlineProductBase | null | undefined;
  offlineProductBase: CopiedProduct | null | undefined;
}

/** One element of the editor as it stood. */
export interface CapturedElement {
  element: Element;
  attributes: (readonly [string, string])[];
  value?: string;
  checked?: boolean;
  editable: boolean;
  /** The number that the phone app and the desktop shell show grouped, where the text alone may be read in two ways. */
  decimal?: string;
  /** Why the control refuses what it holds. */
  complaint?: string;
  /** The choices of a select. */
  options?: string;
  text?: string;
}

/** The whole editor as it stood, so that a save that fails later loses nothing. */
export interface BackgroundSaveDraft {
  /** The product scope at that time; the draft comes back only there. */
  scope: string;
  /** Whether the product had been read. */
  ready: boolean;
  mode: EditorMode;
  barcode: string;
  /** Mode and barcode: one save at a time for each. */
  key: string;
  nodes: CapturedElement[];
  restorers: DraftRestorer[];
  context: ProductDraftContext;
  scroll: number;
  focus: Element | null;
  requestId: Id;
}

/** What the pressed key of the phone's editor asks for after the save. */
export interface EditorAction {
  target: 'none' | 'computer' | 'bluetooth';
  continueScanning: boolean;
  /** The change is kept on the phone and sent later. */
  staging: boolean;
  /** The phone prints by itself, while it saves. */
  immediate: boolean;
  /** The printer isn't ready. */
  blocked: boolean;
}

/** A save as the phone's queue takes it over. */
export interface EditorSaveQueueItem
  extends Pick<ProductSaveJob, 'name' | 'request' | 'followups' | 'snapshot' | 'base'> {
  release(): void;
  markFailed(): void;
}

/** Settles when the save is done; `accepted` when it is kept for sure, where a queue keeps it. */
export type SaveCompletion = Promise<unknown> & { accepted?: Promise<unknown> };

type RunSave = (
  draft: BackgroundSaveDraft,
  execute: () => Promise<PosProductSaveReply>,
  onSuccess: (result: PosProductSaveReply) => unknown,
  onFailure: (error: unknown) => unknown,
  item?: EditorSaveQueueItem | null,
) => SaveCompletion;

/** Saves go on while the editor is closed, and what a failed one held comes back. */
export interface ProductBackgroundSave {
  capture(): BackgroundSaveDraft;
  /** Takes over what changed on the form since the capture, such as the save's request id. */
  seal(draft: BackgroundSaveDraft): void;
  run: RunSave;
  /** Opens the editor as it was; with `manual` it comes back only at the user's press when it can't be shown now. */
  restoreQueuedDraft(draft: BackgroundSaveDraft, error?: unknown, manual?: boolean): Promise<boolean>;
  /** Keeps the open editor for later, before another product opens; false when none is open. */
  suspendForNavigation(): boolean;
  isClosing(): boolean;
  waitForClose(): Promise<void>;
  /** Resolves once no save of the product is on its way any more, however it went. */
  whenSaved(barcode: string): Promise<void>;
  /** Told by the editor before it closes. */
  beforeClose(): void;
  /** What the open editor holds of a failed save is in safe hands: it may close without keeping it. */
  settle(): void;
  /** False, with a message, while an earlier save of the open product isn't settled. */
  canSave(): boolean;
}

/** The phone's queue of saves, which outlives the page. Absent where the phone keeps none. */
export interface ProductSaveQueueUI {
  /** Somebody is signed in, so that saves have an owner. */
  available(): boolean;
  context(): SaveQueueContext | null;
  /** Another save of this product is not settled yet. */
  blocked(mode: EditorMode, barcode: string): boolean;
  engine: ProductSaveQueue;
  /** Keeps an edit to be checked and sent later; settles with the job's id once it is stored. */
  enqueueDeferred(edit: StagedProductEdit): Promise<Id>;
  /** Draws the button of the waiting saves, and their list where it is open. */
  refreshPending(): void;
  run: RunSave;
}

export interface AndroidProductActions {
  /** Draws the phone's save keys anew. Whoever knows better says whether the save is kept for later, allowed, under way. */
  sync(known?: { staging?: boolean; allowed?: boolean; busy?: boolean }): void;
  /** Null for other keys. */
  resolve(button: Element | null): EditorAction | null;
  /** The database has the product. Settles once the phone has noted the label that it still has to print. */
  complete(action: Pick<EditorAction, 'target'> & { immediate?: boolean }, label: StagedPrint): Promise<void>;
  /** Looks whether the label printer is there, and prepares the open product's label. */
  refreshConnection(): Promise<void>;
}

/** Changes that the phone keeps and sends later. */
export interface AndroidDeferredSave {
  /** The open product's change can't go to the database now. */
  shouldStage(): boolean;
  canStage(): boolean;
  /** True when the phone has kept the change. */
  save(button: Element | null): Promise<boolean>;
  /** Draws the save keys anew. */
  sync(): void;
  /** A change of the open product is kept, or was: what stands in the editor may not be replaced any more. */
  protectsInputs(): boolean;
  /** Why the open product's change can't be kept; empty when it can, or needn't be. */
  obstacle(): string;
}

/** Checks a staged change against the product as the database has it, when it is sent. */
export interface DeferredProductSaveCore {
  /** The request that applies the change; rejects when somebody must look at it first. */
  prepare(job: ProductSaveJob, read: ReadForPreparation): Promise<SaveRequest>;
  /** The two are the same value of this field, however they are written. */
  equal(field: string, one: unknown, other: unknown): boolean;
  categoryBinding(changes: Partial<PosProductFields>, list: CategoryList): CategoryBinding;
}

declare global {
  interface Window {
    VarnoProductBackgroundSave?: ProductBackgroundSave;
    VarnoProductSaveQueueUI?: ProductSaveQueueUI;
    VarnoAndroidProductActions?: AndroidProductActions;
    VarnoAndroidDeferredSave?: AndroidDeferredSave;
    VarnoDeferredProductSaveCore?: DeferredProductSaveCore;
  }
}

declare module '../core/services' {
  interface Services {
    captureProductDraftContext(): ProductDraftContext;
    restoreProductDraftContext(context: ProductDraftContext): void;

    /** A product is being saved, waits to be saved, or belongs to an editor that is still closing. */
    productSavesUnderWay(): boolean;
    /** Closes the editor for the user, who is asked first when that loses what he typed; false when he stays. */
    leavePosProductEditor(): Promise<boolean>;
    /** Before the page ends on purpose: false when the user would rather keep what isn't saved yet. */
    mayLeavePage(): Promise<boolean>;
    /** Null while nobody is signed in. */
    productSaveQueueContext(): SaveQueueContext | null;
    /** What an edit of the open product that is kept for later starts from; null when it can't be kept. */
    deferredProductEditContext(): (Pick<StagedProductEdit, 'base' | 'scope' | 'epoch'> & { resourceId: Id }) | null;
    /** The kept changes that still need somebody, for the list of waiting saves. */
    pendingProductDrafts(): { identity: string | null; items: PendingProductDraft[] };
    /** Null when this device may not keep changes for later. */
    offlineProductDraftScope(): OfflineProductDraftScope | null;
    /** The same, for whoever only looks at what is kept. */
    offlineProductDraftReadScope(): OfflineProductDraftScope | null;
    /** With the lists that a product is edited with; `preview` takes those that the page has read, where it has. */
    offlineProductDraftContext(options?: { preview?: boolean }): OfflineProductDraftContext | null;
    offlineProductDrafts(scope?: OfflineProductDraftScope | null): OfflineProductDraft[];
    markOfflineProductDraft(
      scope: OfflineProductDraftScope,
      draft: OfflineProductDraft,
      status: OfflineProductDraft['status'],
    ): void;
    removeOfflineProductDraft(scope: OfflineProductDraftScope, draft: OfflineProductDraft): void;
    offlineProductMetadataKey(resourceId: Id): string;
    /** Forgets the kept changes that were sent before the phone's copy was brought up to date; `since` in milliseconds. */
    reconcileSyncedProductDrafts(resourceId: Id, since: number): void;
    /** Redraws the phone's card of kept changes. */
    renderOfflineProductDraftCard(): void;
    /** Redraws the button with the number of products that were created without the database. */
    renderLocalNewProducts(): void;
    offlineNewProductScope(): OfflineNewProductScope | null;
    /** Opens a product that was created here without the database; false when the code belongs to none. */
    tryOpenOfflineNewProduct(code: string): Promise<boolean>;
    /** Opens the editor for a product that this device keeps until the database is back; true when it is shown. */
    openOfflineNewProduct(barcode: string): Promise<boolean>;
    /** Keeps the new product in the editor; true when it is kept. `label` is the one that was asked for. */
    saveOfflineNewProduct(continueScanning?: boolean, label?: Pick<EditorAction, 'target'> | null): Promise<boolean>;
    /** Offers to create the product without the database, or says why that can't be. */
    showOfflineNewProductPrompt(code: string): Promise<void>;
    /** The products that were created without the database and aren't in it yet. Fails while nobody may create any. */
    openLocalNewProducts(): Promise<void>;
    openOfflineProductSyncDialog(): Promise<void>;
    /** Once after the database came back: asks whether to look through the changes kept on the phone. */
    maybePromptOfflineProductSync(): Promise<void>;
    /**
     * The newest save of this product in the phone's queue that hasn't arrived, with what it changes: nothing, once it was
     * refused.
     */
    waitingEdit(barcode: string): { id: Id; changes: Partial<CopiedProduct> } | null;
    /** The product as it is once the phone has sent what is kept of it; null when nothing waits. Quick. */
    withWaitingEdit(row: InquiryRow): InquiryRow | null;
    /** Draws the inquiry's list anew where something waits now, or no longer does. */
    showWaitingEdits(): void;
    /** Opens the editor on a save of this product that hasn't left the phone, to go on from there; false when none waits. */
    openWaitingSave(barcode: string): Promise<boolean>;
    /**
     * For a code that no product is known to have: shows the new product that the phone has kept for it, also when its
     * creation was refused or the answer is missing. False when there is none.
     */
    openWaitingCreation(barcode: string): Promise<boolean>;
    /** Shows a new product as the phone keeps it; rejects with a message for the user. */
    openQueuedProductCreate(job: ProductSaveJob): Promise<boolean>;
    /** A save key was pressed while the editor shows a queued creation. */
    submitQueuedProductCreate(button: Element | null): Promise<unknown>;
    /** Keeps the changes of the open product on the phone; true when they are kept. */
    saveOfflinePosProductDraft(): Promise<boolean>;
    /** Opens what the phone has kept of changes to this product; false when that is nothing. */
    tryOpenOfflinePosProductDraft(barcode: string, options?: { preview?: boolean }): Promise<boolean>;
    /** Keeps a failed edit on the phone as well; true when it is kept. */
    preserveFailedOnlineProductDraft(barcode: string, body: object, base: OnlineProductBase | null): boolean;
    /** The same save succeeded after all: what the phone kept of it is done. */
    confirmFailedOnlineProductDraft(barcode: string, requestId: Id): boolean;
    discardQueuedProductDraftMirror(job: ProductSaveJob): void;
    confirmQueuedProductDraft(job: ProductSaveJob): void;
    reviewQueuedProductSave(job: ProductSaveJob): Promise<unknown>;
    completeQueuedProductSave(job: ProductSaveJob, result: PosProductSaveReply): unknown;
    /** Null where saves don't outlive the page. Waits for it while the page starts. */
    productSaveQueue(): Promise<ProductSaveQueueUI | null>;
    /** Goes on scanning after a save that the phone keeps for later. */
    reopenScannerAfterDeferredSave(): void;
  }
}

declare module '../core/state' {
  interface AppState {
    /** The database whose kept changes the user was already asked about; cleared when the connection is lost. */
    offlineSyncPromptedResource?: Id | null;
    /** Why the last try to reach the database from the phone's offline bar failed. */
    offlineReconnectFailure?: { resourceId: Id; message: string } | null;
  }
}
