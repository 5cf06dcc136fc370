const references: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

/** The first element of the page that matches, typed by the caller where it matters. */
export function $<T extends Element = HTMLElement>(selector: string): T | null {
  return document.querySelector<T>(selector);
}

/** Any value as text that is safe as element content and inside a quoted attribute. */
export function esc(value: unknown): string {
  return String(value ?? '').replace(/[&<>"']/g, (character) => references[character] ?? character);
}

/** Markup that needs no further escaping. Only `html` and `rawHtml` make it. */
export class Markup {
  readonly text: string;
  constructor(text: string) {
    this.text = text;
  }
  toString(): string {
    return this.text;
  }
}

/** For markup written by us, such as the icons. Never for anything that came from outside. */
export function rawHtml(text: string): Markup {
  return new Markup(text);
}

function part(value: unknown): string {
  if (value instanceof Markup) return value.text;
  if (Array.isArray(value)) return value.map(part).join('');
  if (value === false || value === null || value === undefined) return '';
  return esc(value);
}

/** Markup whose values are escaped, but for `Markup` and lists of it; false, null and undefined give nothing. */
export function html(strings: TemplateStringsArray, ...values: unknown[]): Markup {
  return new Markup(strings.reduce((text, string, index) => text + part(values[index - 1]) + string));
}

export function setHtml(element: Element | null | undefined, markup: Markup): void {
  if (element) element.innerHTML = markup.text;
}

export function setOptionalTextContent(id: string, text: string): void {
  const element = document.getElementById(id);
  if (element) element.textContent = text;
}

export function setOptionalFormValue(form: HTMLFormElement | null | undefined, name: string, value: string): void {
  const control = form?.elements.namedItem(name);
  if (control && 'value' in control) control.value = value;
}

export type FormControl = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

export const isFormControl = (element: unknown): element is FormControl =>
  element instanceof HTMLInputElement || element instanceof HTMLSelectElement || element instanceof HTMLTextAreaElement;

export function supplierDialogOpen(): boolean {
  return $('#supplierDirectoryDialog[open]') !== null;
}

/** Runs once the document has been parsed, at once when it already has been. */
export function whenParsed(run: () => void): void {
  if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', run, { once: true });
  else run();
}
