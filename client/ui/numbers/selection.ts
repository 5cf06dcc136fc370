/*
 * Follows a tap through pointerdown, pointerup and click, and selects the field's value only if
 * nothing disturbed it on the way. `press` holds the one tap under way: `pressed` creates it, the
 * other handlers time or cancel it, and `completed` uses it up. `generation` rises with each
 * selection and each cancellation, so a selection still waiting for its frame can tell that it is
 * out of date.
 */
import { isAndroidApp } from '../../core/host/mode';
import { isEditorOpen, isInEditorForm } from '../../core/navigation/product-editor';
import { isNumberInput } from './field-kinds';

const otherNumberFields = '.pos-money-input, .pos-numeric-input';
/**
 * In client pixels, measured in a straight line from the pointerdown.
 */
const furthestMove = 10;
/**
 * Milliseconds from pointerdown to pointerup; exactly 500 is already too long.
 */
const longestPress = 500;
/**
 * Milliseconds from pointerup to the click; exactly 1000 still counts.
 */
const longestWait = 1000;

interface Press {
  field: HTMLInputElement;
  id: number;
  x: number;
  y: number;
  at: number;
  scope: string;
  /**
   * Null until the pointer is released; a click that finds it null is no tap.
   */
  up: number | null;
  cancelled: boolean;
}

let press: Press | null = null;
/** A selection that was meant for an older tap does nothing. */
let generation = 0;

function fieldOf(target: EventTarget | null): HTMLInputElement | null {
  if (!(target instanceof Element)) return null;
  const control = target.closest('input') ?? target.closest('label')?.control;
  return control instanceof HTMLInputElement ? control : null;
}

function isEligible(field: HTMLInputElement | null): field is HTMLInputElement {
  return (
    field !== null &&
    (field.matches(otherNumberFields) || isNumberInput(field)) &&
    !field.disabled &&
    !field.readOnly &&
    isInEditorForm(field) &&
    isEditorOpen()
  );
}

/**
 * Taken at pointerdown and compared at the click: the same form and field may show another product
 * by then.
 */
const productScope = ({ form }: HTMLInputElement): string =>
  `${form?.dataset.mode ?? ''}|${form?.dataset.barcode ?? ''}`;

function quietly(run: () => void): void {
  try {
    run();
  } catch {
    // a tap that selects nothing is still a tap
  }
}

/**
 * Raising the generation also stops a selection that `selectValue` has left for the next frame.
 */
function cancelField(field: HTMLInputElement): void {
  generation += 1;
  quietly(() => window.disarmPosEditorNumericOverwrite?.(field));
}

function cancelPress(): void {
  if (!press) return;
  press.cancelled = true;
  cancelField(press.field);
}

function selectValue(field: HTMLInputElement): void {
  const { value } = field;
  // Counted up before `select` is made, so that `own` belongs to this tap alone.
  generation += 1;
  const own = generation;
  quietly(() => window.armPosEditorNumericOverwrite?.(field));
  if (window.selectPosEditorFieldValue) {
    window.selectPosEditorFieldValue(field);
    return;
  }
  const select = (): void => {
    // Checked anew on each run, since focus, value or eligibility may change before the frame
    // comes.
    const isCurrent = own === generation && document.activeElement === field && field.value === value;
    if (isCurrent && isEligible(field)) quietly(() => field.select());
  };
  select();
  // The phone puts its own caret after the tap.
  requestAnimationFrame(select);
}

function pressed(event: PointerEvent): void {
  // A second finger makes the gesture something other than a tap, so the first finger's press is
  // cancelled too.
  if (!event.isPrimary) {
    cancelPress();
    return;
  }
  press = null;
  const field = fieldOf(event.target);
  if (!isEligible(field)) return;
  cancelField(field);
  const { pointerId: id, clientX: x, clientY: y, timeStamp: at } = event;
  press = { field, id, x, y, at, scope: productScope(field), up: null, cancelled: false };
}

function moved({ pointerId, clientX, clientY }: PointerEvent): void {
  if (press?.id !== pointerId || press.cancelled) return;
  if (Math.hypot(clientX - press.x, clientY - press.y) > furthestMove) cancelPress();
}

function released({ pointerId, target, timeStamp }: PointerEvent): void {
  if (press?.id !== pointerId) return;
  // The press is kept after release, because the click that follows decides on it.
  press.up = timeStamp;
  if (fieldOf(target) !== press.field || timeStamp - press.at >= longestPress) cancelPress();
}

function completed({ target: field, timeStamp }: MouseEvent): void {
  // A click on a label is followed by one on its field, which has the focus by then.
  if (!(field instanceof HTMLInputElement) || !isEligible(field) || press?.field !== field) return;
  const { cancelled, up, scope } = press;
  // Cleared before the outcome is known, so one press can't serve two clicks.
  press = null;
  const isTap = !cancelled && up !== null && timeStamp - up <= longestWait;
  if (isTap && scope === productScope(field) && document.activeElement === field) selectValue(field);
  else cancelField(field);
}

function typedOver({ target, inputType, data }: InputEvent): void {
  const field = fieldOf(target);
  if (!data || !inputType.startsWith('insert') || !isEligible(field) || !field.value) return;
  // Typing over the whole value ends the selection. If "5" is typed over "5" the value looks
  // unchanged, and only the raised generation keeps a waiting `select` from marking the new digit.
  if (field.selectionStart === 0 && field.selectionEnd === field.value.length) cancelField(field);
}

/** On the phone a short, still tap on a number of the product editor selects all of it, ready to be typed over. */
export function startNumberSelection(): void {
  if (!window.VarnoArgentinaNumbers || !isAndroidApp()) return;
  // Capturing on the document hears the events before handlers on the field do; passive, as none
  // of these handlers prevents a default.
  const options = { capture: true, passive: true };
  document.addEventListener('pointerdown', pressed, options);
  document.addEventListener('pointermove', moved, options);
  document.addEventListener('pointerup', released, options);
  document.addEventListener(
    'pointercancel',
    ({ pointerId }) => {
      if (press?.id === pointerId) cancelPress();
    },
    options,
  );
  document.addEventListener(
    'contextmenu',
    ({ target }) => {
      if (press && fieldOf(target) === press.field) cancelPress();
    },
    options,
  );
  document.addEventListener('click', completed, options);
  document.addEventListener('beforeinput', typedOver, options);
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) return;
    // Before `press` is cleared, since `cancelPress` needs it to find the field.
    cancelPress();
    press = null;
  });
}
