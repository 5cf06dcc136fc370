import { services } from '../../core/services';
import { isScanned, nothingTyped, type TypedDigits, typeDigit } from './scanned-code';
import { isTextEditable } from './text-edit-menu';

/**
 * A scanner types wherever the cursor happens to be. Its code is told from a person's typing here and handed on as the
 * event `varno:scan`; it never becomes a number, and its Enter presses no key.
 */

/** Amounts, quantities and choices, and the name that a new product begins with. */
const takesNoCode = 'input:is([type="number"], [inputmode="decimal"]), select, #posProductEditForm [name="name"]';

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

const isField = (element: unknown): element is Field =>
  element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement || element instanceof HTMLSelectElement;

let typed: TypedDigits = nothingTyped;
/** The fields that the present digits went into, each with what puts its form back. */
const typedInto = new Map<Field, () => void>();

/** What a field holds, in a form that can be written back: a grouped number reads "1.234" as a decimal otherwise. */
function textOf(field: Field): string {
  const numbers = window.VarnoArgentinaNumbers;
  if (!(field instanceof HTMLInputElement) || !numbers?.groupsWhileEditing(field)) return field.value;
  return numbers.editorDecimalText(field);
}

function write(field: Field, text: string): void {
  if (textOf(field) === text) return;
  field.value = text;
  if (field instanceof HTMLInputElement) window.VarnoArgentinaNumbers?.normalizeInput(field);
}

/** Other prices follow from the one that is typed: all of them must come back. */
function holdForm(field: Field): () => void {
  const fields = [...(field.form?.elements ?? [field])].filter(isField);
  const texts = new Map(fields.map((each) => [each, textOf(each)]));
  const marks = { ...field.form?.dataset };
  const isChoice = field instanceof HTMLSelectElement;
  return () => {
    write(field, texts.get(field) ?? '');
    field.dispatchEvent(new Event(isChoice ? 'change' : 'input', { bubbles: true }));
    for (const [each, text] of texts) write(each, text);
    if (field.form) Object.assign(field.form.dataset, marks);
    if (!isChoice && field === document.activeElement) field.select();
  };
}

function stop(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

function handOn(enter: KeyboardEvent, code: string): void {
  const target = enter.target ?? document;
  const isText = isTextEditable(target) && !(target instanceof Element && target.matches(takesNoCode));
  if (!isText) {
    stop(enter);
    for (const putBack of typedInto.values()) putBack();
  }
  const isTaken = !target.dispatchEvent(
    new CustomEvent('varno:scan', { bubbles: !isText, cancelable: true, detail: code }),
  );
  if (isTaken) stop(enter);
  else if (!isText && typedInto.size > 0) services.notice(`条码 ${code} 没有填进去：这里不填条码`, true);
}

function followKey(event: KeyboardEvent): void {
  const { key, target, timeStamp, repeat, ctrlKey, altKey, metaKey } = event;
  // A key that is held down is as fast as a scanner.
  if (/^\d$/.test(key) && !repeat && !ctrlKey && !altKey && !metaKey) {
    typed = typeDigit(typed, key, timeStamp);
    if (typed.digits.length === 1) typedInto.clear();
    if (isField(target) && target.matches(takesNoCode) && !typedInto.has(target)) {
      typedInto.set(target, holdForm(target));
    }
    return;
  }
  const { digits } = typed;
  const isScan = key === 'Enter' && isScanned(typed);
  typed = nothingTyped;
  if (isScan) handOn(event, digits);
}

/** Before all who hear keys: while a product is on its way to the screen nobody else gets them. */
export function startScanner(signal?: AbortSignal): void {
  window.addEventListener('keydown', followKey, { capture: true, signal });
  window.addEventListener(
    'pointerdown',
    () => {
      typed = nothingTyped;
    },
    { capture: true, signal },
  );
}
