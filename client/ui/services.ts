import type { Services } from '../core/services';

export interface DialogOptions {
  /** One character or sign for the round seal, such as 删 for a deletion. */
  icon?: string;
  title?: string;
  /** Plain text; line breaks are kept. */
  message?: string;
  confirmText?: string;
  /** An empty text leaves the confirm button alone. */
  cancelText?: string;
  /** For questions where a hasty Enter must not do harm. */
  focusCancel?: boolean;
  rejectDoubleClick?: boolean;
  /** Asked once, when the question's turn comes: a question without a point by then is answered with false, unseen. */
  isCurrent?: () => unknown;
}

export interface DialogService {
  /** True only when the user pressed the confirm button. */
  confirm(options?: DialogOptions | string): Promise<boolean>;
  alert(options?: DialogOptions | string): Promise<boolean>;
  /** Answers the question on screen with false; those that wait stay. */
  close(): void;
}

export type HelpOptions = Pick<DialogOptions, 'icon' | 'title' | 'message' | 'confirmText'>;

export type ResultKind = 'success' | 'info' | 'warning' | 'pending' | 'error';

export interface SaveResultNotices {
  /**
   * Shows an outcome in a toast. What weighs less than an error on show stands beside it. The source, an element or a
   * label, decides where it stands and whether the same text counts as said twice. Answers whether it was shown.
   */
  readonly showResult: (message: unknown, kind?: string, source?: Element | string | null) => boolean;
  /** Takes back one message, once it is no longer true, or all. */
  readonly dismiss: (message?: string) => void;
  /** What the words of a text say about its outcome; null when they say nothing. */
  readonly classify: (message: unknown, hint?: string) => ResultKind | null;
  readonly durations: Readonly<Record<ResultKind, number>>;
}

export interface NoticeParticles {
  /** A short notification for scripts that run on pages without the main page's toast. */
  notify(message: unknown, duration?: number, isError?: boolean): true;
}

export interface HelpAutoClose {
  readonly DEFAULT_DELAY_MS: number;
  readonly SHORT_DELAY_MS: number;
  readonly LONG_DELAY_MS: number;
  readonly SHORT_CONTENT_MAX_LENGTH: number;
  helpTextLength(help: Element | null | undefined): number;
  resolveDelayMs(help: Element | null | undefined): number;
  schedule(help: Element | null | undefined, close: () => void, delay?: number): void;
  cancel(help: Element | null | undefined): void;
  openDialog(dialog: HTMLDialogElement | null | undefined): void;
  closeDialog(dialog: HTMLDialogElement | null | undefined): void;
  closePopover(popover: HTMLDetailsElement | null | undefined): void;
  bindInlinePopovers(root?: ParentNode): void;
  bindQuestionMarkDialogs(root?: ParentNode & EventTarget): void;
  closeOtherQuestionMarkHelp(kept?: Element | null): void;
}

export interface RequestBusyHandle {
  end(): void;
}

export interface RequestState {
  /** Marks the control that the user has just activated as busy until the handle is ended. */
  beginRequest(): RequestBusyHandle;
}

/** A decimal as it is stored, "1234.500", as people read it here: "1.234,5". */
export type StoredDecimal = (value: unknown) => string;

/** Only in the Android app and the Windows shell: test for it and fall back. */
export interface ArgentinaNumbers {
  /** Reads "1.234,5" and "1,234.5"; null when it is no number. */
  parse(value: unknown): number | null;
  /** "1.234,50" */
  format(value: unknown): string;
  /** The same without grouping points, for a field that is being edited. */
  edit(value: unknown): string;
  normalizeInput(field: HTMLInputElement, event?: Event): boolean | undefined;
  refreshForm(root?: ParentNode | null, loaded?: boolean): void;
  validateForm(root: ParentNode): boolean;
  /** Half up on the decimal text: 1.005 gives 1.01. */
  round2(value: number): number;
  round2(value: unknown): unknown;
  editField(field: HTMLInputElement): void;
  /** What the field holds as a plain decimal text with a point. */
  editorDecimalText(field?: HTMLInputElement | null): string;
  groupsWhileEditing(field: Element): boolean;
}

export interface NumericFit {
  fit(element: Element): void;
  fitAll(root?: ParentNode): void;
  scheduleFit(): void;
  bind(): void;
}

export interface NumericInputFit {
  fit(input: HTMLInputElement): void;
  fitAll(): void;
  schedule(): void;
}

/** Every password field has an eye at its right end; `data-password-toggle="off"` keeps one without. */
export interface PasswordVisibility {
  enhance(root?: ParentNode): void;
  set(input: HTMLInputElement | null | undefined, isShown: boolean): void;
  /** Hides again what is shown below the root. */
  reset(root?: ParentNode): void;
}

/** One picker for the page's date and time inputs; those that are added later are taken over by themselves. */
export interface DatePicker {
  /** Opens the picker for an input, unless that can't be changed or the picker is already open. */
  readonly open: (input: HTMLInputElement) => void;
  /** Takes over the root, when it is a date input, and the date inputs within. */
  readonly refresh: (root: ParentNode) => void;
}

/** A completed move, with the rows already in their new places. */
export interface ReorderCommit {
  /** Keys of the list that holds the row now, in their new order. */
  keys: string[];
  /** Keys of the list that the row came from, in their old order. */
  originalKeys: string[];
  row: HTMLElement;
  container: HTMLElement;
  fromIndex: number;
  toIndex: number;
}

export interface ReorderOptions {
  /** Selector of the rows, children of a list. */
  row: string;
  /** Selector of the grip inside a row. It needs an accessible name. */
  handle: string;
  /** Without it the row's `data-key`. */
  key?: (row: HTMLElement) => string;
  canStart?: (row: HTMLElement) => boolean;
  /** The grip is the row's name: a press that moves nothing ticks the row's box. */
  ticks?: boolean;
  /** The list that a row belongs to; without it the row's parent. */
  container?: (row: HTMLElement) => HTMLElement | null;
  /** With it rows may move into another list. */
  canEnter?: (list: HTMLElement, row: HTMLElement) => boolean;
  /** The list at a point where there is no row, such as an empty one. */
  containerFromPoint?: (x: number, y: number, row: HTMLElement) => HTMLElement | null | undefined;
  /** Rows are ordered by their style's `order`, and stay where they are in the document. */
  cssOrder?: boolean;
  /** How far a key moves a row; undefined for the usual one place. */
  keyboardStep?: (key: string) => number | undefined;
  /** What it throws after a drag puts everything back. After a move by key nothing is put back: catch it yourself. */
  onCommit?: (move: ReorderCommit) => void;
  onError?: (error: unknown) => void;
  /** Told of every change of the order while the row is being dragged. */
  onOrderPreview?: (preview: { keys: string[]; row: HTMLElement }) => void;
}

export interface ReorderBinding {
  update(options: Partial<ReorderOptions>): void;
  /** Ends a drag and puts the rows back. */
  cancel(): void;
  destroy(): void;
}

/** Rows that the user moves by a grip: with the mouse, after a long press with a finger or pen, or by the arrow keys. */
export interface Reorder {
  /** The element in which the lists lie; binding it again changes its options. */
  bind(root: HTMLElement | null | undefined, options: ReorderOptions): ReorderBinding | null;
  /** Changes the order of elements and lets them slide to their new places. */
  flip(elements: Iterable<HTMLElement>, change: () => void): void;
  animate(element: HTMLElement, keyframes: Keyframe[] | PropertyIndexedKeyframes, duration?: number): Animation | null;
  /** As `flip`, for lists that are drawn anew: rows are known again by their keys. */
  reflow<Result>(
    root: HTMLElement | null | undefined,
    selector: string,
    key: (row: HTMLElement) => string | undefined,
    change: () => Result,
  ): Result;
  /** Lets rows slide when the screen's own buttons move them. */
  observeButtons(
    root: HTMLElement | null | undefined,
    buttons: string,
    items: string,
    key: (row: HTMLElement) => string | undefined,
  ): void;
}

export interface UiNavigation {
  /** Runs by itself, once. */
  init(): void;
  /** Fills the sheet with further areas anew. */
  render(): void;
}

export interface FeedbackSettings {
  soundEnabled: boolean;
  /** 0 to 100 */
  soundVolume: number;
  soundChoice: string;
  hapticEnabled: boolean;
  /** 1 to 100 */
  hapticStrength: number;
}

export interface SoundChoice {
  id: string;
  name: string;
  /** The phone app's own number for the same sound. */
  nativeIndex?: number;
  file: string;
}

/** Sound and vibration, as the user has set them; both answer whether something was started. */
export interface InteractionFeedback {
  getSettings(): FeedbackSettings;
  getSoundChoices(): SoundChoice[];
  playTapSound(volume?: number, choice?: string): boolean;
  vibrate(strength?: number): boolean;
  soundSupported(): boolean;
  hapticSupported(): boolean;
}

export type MotionPreference = 'auto' | 'standard' | 'lite' | 'off';
export type MotionMode = Exclude<MotionPreference, 'auto'>;

export interface MotionState {
  preference: MotionPreference;
  /** The handheld terminal's mode, which forbids all motion. */
  handheld: boolean;
  mode: MotionMode;
  /** While the page is hidden or the camera scans. */
  paused: boolean;
}

/** Only in the phone app. `varnomotionchange` on the window tells of a new mode or pause. */
export interface MotionModeService {
  readonly getState: () => MotionState;
  readonly setPreference: (preference: unknown) => void;
}

/** Only in the phone app. */
export interface ExpressiveMotion {
  readonly refresh: () => void;
  readonly diagnostics: () => { navigationGroups: number; running: number };
}

/** Only in the phone app. */
export interface ContentExpansion {
  readonly finishAll: () => void;
  readonly activeCount: () => number;
}

/** A picture as a grid of particles; lengths in layout pixels, times in milliseconds. */
export interface ParticlePlan {
  w: number;
  h: number;
  cols: number;
  rows: number;
  count: number;
  step: number;
  /** Twelve numbers a particle, row after row. */
  data: Float32Array;
}

/** x, y, size, opacity, progress, and how much of a disc it is. */
export type ParticleState = number[] | Float32Array;

export interface ParticleRenderer {
  /** Where it draws: it may have taken the place of the one that was given. */
  readonly canvas: HTMLCanvasElement;
  readonly plan: ParticlePlan;
  readonly mode: 'webgl' | '2d';
  /** Least time between two renders. */
  readonly minInterval: number;
  /** Fails when the drawing can't go on. */
  render(time: number): void;
  dispose(): void;
}

export interface BrandParticles {
  createPlan(width: number, height: number): ParticlePlan;
  /** Writes into the given state, to spare memory, and answers it. */
  pointAt(plan: ParticlePlan, index: number, time: number, state?: ParticleState): ParticleState;
  /** Dissolves the picture on the texture; the canvas reaches `margin` beyond it on every side. */
  create(
    canvas: HTMLCanvasElement,
    texture: HTMLCanvasElement,
    width: number,
    height: number,
    margin: number,
  ): ParticleRenderer;
}

export interface Tutorial {
  /** Shows the manual's beginning; its first page only at the first call, so that nobody loses his place. */
  activatePage(): void;
  /** There is no guided tour. */
  maybeStart(...details: unknown[]): false;
  openGuide(...details: unknown[]): false;
}

declare global {
  interface GlobalEventHandlersEventMap {
    /**
     * A scanner has typed the code, there where the cursor is. Whoever takes it prevents the default. What is typed into
     * a text may belong there: then the event doesn't leave the field, and Enter does there what it always does.
     */
    'varno:scan': CustomEvent<string>;
  }

  interface Window {
    VarnoDatePicker?: DatePicker;
    VarnoReorder?: Reorder;
    lumatraInteractionFeedback?: InteractionFeedback;
    VarnoMotion?: MotionModeService;
    VarnoExpressiveMotion?: ExpressiveMotion;
    VarnoContentExpansion?: ContentExpansion;
    VarnoBrandParticles?: BrandParticles;
    VarnoUiNavigation?: UiNavigation;
    VarnoTutorial?: Tutorial;
    VarnoPasswordVisibility?: PasswordVisibility;
    LumatraDialog?: DialogService;
    VarnoSaveResultNotices?: SaveResultNotices;
    VarnoNoticeParticles?: NoticeParticles;
    VarnoHelpAutoClose?: HelpAutoClose;
    VarnoRequestState?: RequestState;
    VarnoStoredDecimal?: StoredDecimal;
    VarnoArgentinaNumbers?: ArgentinaNumbers;
    VarnoNumericFit?: NumericFit;
    VarnoNumericInputFit?: NumericInputFit;
    showVarnoConfirm?: (options?: DialogOptions) => Promise<boolean>;
    closeVarnoActionDialog?: (confirmed?: boolean) => void;
    /** The toast for scripts beside the main page's own code. */
    lumatraNotice?: Services['notice'];
  }
}

declare module '../core/services' {
  interface Services {
    hideNotice(options?: { animate?: boolean }): void;
    /**
     * Before work that goes on in the background: its requests don't keep the control busy that was pressed for it,
     * which is free for the next thing.
     */
    releasePressedControl(): void;
    /** Asks before something is done. */
    showVarnoConfirm(options?: DialogOptions): Promise<boolean>;
    /** Explains something; one button closes it. */
    showVarnoHelp(options?: HelpOptions): Promise<boolean>;
    closeVarnoActionDialog(confirmed?: boolean): void;
  }
}
