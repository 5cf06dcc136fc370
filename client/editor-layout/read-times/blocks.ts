/*
 * Builds the elements of the readable view, each appended to its parent as soon as it is made.
 * Text is set as textContent, so reported names and values are never parsed as markup.
 */
import type { Figures } from '../read-times-trace/records';
import { formatTimingSeconds, isTimingValue } from './figures';
import type { Labels } from './labels';

/** What the readable view is made of. */

function add(parent: Element, tag: string, className: string, text = ''): HTMLElement {
  const element = document.createElement(tag);
  element.className = className;
  element.textContent = text;
  parent.append(element);
  return element;
}

export function addTimingRow(parent: Element, label: string, value = '', isBold = false): void {
  const row = add(parent, 'p', isBold ? 'read-times-row bold' : 'read-times-row');
  add(row, 'span', '', label);
  // Without a value the row has only its label and no empty output element.
  if (value) add(row, 'output', '', value);
}

export function addTimingSection(parent: Element, title: string): HTMLElement {
  const section = add(parent, 'section', 'read-times-section');
  add(section, 'h4', 'read-times-title', title);
  return section;
}

export function addTimingNote(parent: Element, text: string): void {
  add(parent, 'p', 'note read-times-note', text);
}

/** A row for each figure that was told. */
export function addTimingMetrics(parent: Element, figures: Figures | undefined, labels: Labels): void {
  // The labels set the order, and a figure without a label isn't shown.
  for (const [name, label] of labels) {
    const value = figures?.[name];
    // A figure of 0 is a real one and gives "0.000 秒"; only missing or unusable ones are skipped.
    if (isTimingValue(value)) addTimingRow(parent, label, formatTimingSeconds(value));
  }
}
