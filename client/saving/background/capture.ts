/*
 * Takes a snapshot of the product editor, element by element, and writes it back later. The
 * snapshot refers to the live elements instead of copying them, so it fits only while they stay in
 * the page; those that have left are skipped. What the elements don't show travels as functions
 * supplied by other parts of the editor. Putting back comes in two strengths: the whole editor, or
 * just the fields a user could change, and both write a field's value through the same function.
 */
import { rawHtml, setHtml } from '../../core/dom';
import { barcodeOf, editingKeyOf, editorDialog, editorForm, modeOf } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import type { BackgroundSaveDraft, CapturedElement, DraftRestorer } from '../services';

/** The editor element by element, so that it comes back exactly as it stood. */

/** The page's one toast stands in whatever dialog is open; it isn't the editor's. */
const ownElements = ':not(.ui-toast, .ui-toast *)';

const isControl = (element: Element): element is HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement =>
  element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement || element instanceof HTMLSelectElement;

function isEditable(element: Element): boolean {
  // Unnamed, disabled, hidden and read-only controls hold nothing the user typed, so they count
  // neither in a comparison nor when only the input is put back.
  if (!isControl(element) || !element.name || element.disabled || element.type === 'hidden') return false;
  return !('readOnly' in element && element.readOnly);
}

/**
 * The plain decimal is added only for fields that are grouped while editing; its absence tells
 * writeState to leave the written value as it is.
 */
function inputState(input: HTMLInputElement): Pick<CapturedElement, 'checked' | 'decimal'> {
  const numbers = window.VarnoArgentinaNumbers;
  const isGrouped = numbers?.groupsWhileEditing(input) === true;
  return { checked: input.checked, ...(isGrouped ? { decimal: numbers.editorDecimalText(input) } : {}) };
}

function captureElement(element: Element): CapturedElement {
  const captured: CapturedElement = {
    element,
    attributes: [...element.attributes]
      .filter(({ name }) => name !== 'open')
      .map(({ name, value }) => [name, value] as const),
    editable: isEditable(element),
  };
  if (isControl(element)) {
    // A file input is left out because browsers refuse to have a file name written into it.
    if (element.type !== 'file') captured.value = element.value;
    if (element.validity.customError) captured.complaint = element.validationMessage;
    if (element instanceof HTMLInputElement) Object.assign(captured, inputState(element));
    // The choices are kept as markup, since a value can be selected again only when its option
    // exists.
    if (element instanceof HTMLSelectElement) captured.options = element.innerHTML;
  } else if (element.childElementCount === 0 && !element.matches('img, option')) {
    // Text is taken from elements without children; for a parent it would replace the children
    // when written back.
    captured.text = element.textContent ?? '';
  }
  return captured;
}

/**
 * The elements show only half of a product: each part of the editor that knows something of its own gives a function that
 * puts it back.
 */
function captureRestorers(): DraftRestorer[] {
  const parts = [
    window.VarnoProductEditorDetails,
    window.VarnoProductPhoto,
    window.VarnoSimilarCode,
    window.VarnoSupplierDirectory,
    window.VarnoUsdPurchase,
  ];
  // Parts that are not on the page add nothing, and the shown product's restorer comes before
  // theirs.
  return [services.captureShownProduct(), ...parts.flatMap((part) => part?.captureDraft() ?? [])];
}

/**
 * Without a form the draft is still complete in shape, but not ready, with scroll 0 and an empty
 * request id.
 */
export function capture(): BackgroundSaveDraft {
  const [dialog, form] = [editorDialog(), editorForm()];
  return {
    scope: services.posProductMetadataCacheKey(),
    ready: form?.dataset.productLoaded === 'true',
    mode: modeOf(form),
    barcode: barcodeOf(form),
    key: editingKeyOf(form),
    nodes: dialog ? [dialog, ...dialog.querySelectorAll(ownElements)].map(captureElement) : [],
    restorers: captureRestorers(),
    context: services.captureProductDraftContext(),
    scroll: form?.scrollTop ?? 0,
    focus: document.activeElement,
    requestId: form?.dataset.singleRequestId ?? '',
  };
}

/**
 * Refreshes a draft in place with the restorers, the form's own attributes and the request id as
 * they are now. The captured fields stay as they were, so input typed since doesn't slip in. A
 * draft taken from another form element is left alone.
 */
export function seal(draft: BackgroundSaveDraft): void {
  const form = editorForm();
  const captured = draft.nodes.find(({ element }) => element === form);
  if (!form || !captured) return;
  draft.restorers = captureRestorers();
  captured.attributes = captureElement(form).attributes;
  draft.requestId = form.dataset.singleRequestId ?? '';
}

function writeState({ element, value, checked, decimal, complaint = '' }: CapturedElement): void {
  if (!isControl(element)) return;
  if (value !== undefined) element.value = value;
  // An empty complaint clears a custom error that another product may have left on the same field.
  element.setCustomValidity(complaint);
  if (!(element instanceof HTMLInputElement)) return;
  if (checked !== undefined) element.checked = checked;
  if (decimal === undefined) return;
  // Replaces the value written above: the plain decimal goes in first and is then brought into the
  // field's own notation.
  element.value = decimal;
  window.VarnoArgentinaNumbers?.normalizeInput(element);
}

/** The fields say the same, however they write it. */
export function hasSameInput(before: BackgroundSaveDraft, now: BackgroundSaveDraft): boolean {
  const inputOf = ({ nodes }: BackgroundSaveDraft) =>
    new Map(nodes.flatMap((node) => (node.editable ? [[node.element, node]] : [])));
  const earlier = inputOf(before);
  // The decimal is compared where there is one. If both snapshots have 1234.5, they agree even
  // though the written values are grouped differently. A field that wasn't editable before counts
  // as a change, because it has no earlier value to match.
  return [...inputOf(now)].every(([element, { value, decimal, checked }]) => {
    const node = earlier.get(element);
    return (node?.decimal ?? node?.value) === (decimal ?? value) && node?.checked === checked;
  });
}

/** Only what the user had typed and chosen. */
export function putBackInput({ nodes }: BackgroundSaveDraft): void {
  // The rest, hidden fields among them, keeps what the page holds now, which suits a product that
  // has just been read again.
  for (const node of nodes) if (node.editable && node.element.isConnected) writeState(node);
}

export function putBackElements({ nodes }: BackgroundSaveDraft): void {
  for (const node of nodes) {
    const { element, attributes, options, text } = node;
    if (!element.isConnected) continue;
    // Attributes added since the capture have to go, or they would mix with the restored ones. The
    // open attribute is spared here and left out of the capture, because the dialog's own methods
    // look after it.
    for (const { name } of [...element.attributes]) if (name !== 'open') element.removeAttribute(name);
    for (const [name, value] of attributes) element.setAttribute(name, value);
    // The markup is the page's own, as it was read.
    if (options !== undefined) setHtml(element, rawHtml(options));
    // Equal text is not written again, which would needlessly replace the text node.
    if (text !== undefined && element.textContent !== text) element.textContent = text;
    // Comes last: a select needs its options before its value, and setting attributes can itself
    // change what a field shows.
    writeState(node);
  }
}
