import { editorDialog, editorForm } from '../../core/navigation/product-editor';

export interface ScrollPosition {
  element: Element;
  top: number;
  left: number;
}

/** Holds the editor's scrolling while the cursor arrives at a field. */
export interface StepScrollGuard {
  field: HTMLElement;
  cancel(): void;
  /** Puts the editor where it belongs once more. */
  restore(): void;
  positions(): ScrollPosition[];
}

/** At most one guard at a time, and where everything stood when a field lost the focus. */
export const stepScroll: {
  guard: StepScrollGuard | null;
  blurred: { field: EventTarget | null; positions: ScrollPosition[] } | null;
} = { guard: null, blurred: null };

export function capturePosEditorStepScroll(): ScrollPosition[] {
  const scrollers = [editorForm(), editorDialog(), document.scrollingElement];
  return scrollers
    .filter((element) => element !== null)
    .map((element) => ({ element, top: element.scrollTop, left: element.scrollLeft }));
}

export function cancelPosEditorStepScroll(): void {
  stepScroll.guard?.cancel();
  stepScroll.blurred = null;
}
