/*
 * Lifts an open help card into the browser's top layer with the Popover API and keeps it at its
 * question mark. The map of floating cards is the shared state: floatHelp adds a record,
 * placeFloatingHelp goes through the records after a scroll or resize, and sinkHelp removes one
 * and undoes what floating set. Positions come from placeHelp and are handed to the styles as
 * custom properties.
 */
import { type HelpPlace, placeHelp, type Viewport } from './help-place';

/** A help card that stands in the page's top layer, where no scroll container or dialog clips it. */
interface Floating {
  content: HTMLElement;
  width: number;
  maxHeight: number;
  rightAligned: boolean;
  dialog: HTMLDialogElement | null;
  closeWithDialog: () => void;
}

const properties = ['left', 'top', 'width', 'max-height'] as const;
const floating = new Map<HTMLDetailsElement, Floating>();

/** In a narrow window the card stands over the middle of the page, as a dialog does. */
const standsOverPage = (): boolean => innerWidth <= 700;

export const canFloat = (): boolean => typeof HTMLElement.prototype.showPopover === 'function';
export const isFloating = (help: HTMLDetailsElement): boolean => floating.has(help);

export function floatHelp(help: HTMLDetailsElement, close: () => void): void {
  const content = help.querySelector<HTMLElement>('.help-popover-content');
  if (!content || !canFloat() || isFloating(help)) return;
  // Measured while the card still stands in the page. Once it is a popover, its width and its
  // alignment to the sign can no longer be read from there.
  const box = content.getBoundingClientRect();
  const anchor = help.querySelector('summary')?.getBoundingClientRect() ?? box;
  const record: Floating = {
    content,
    width: box.width || Math.min(520, Math.max(1, viewport().width - 24)),
    maxHeight: Number.parseFloat(getComputedStyle(content).maxHeight) || Number.POSITIVE_INFINITY,
    rightAligned: Math.abs(box.right - anchor.right) < 1 && box.left < anchor.left,
    dialog: help.closest('dialog'),
    closeWithDialog: close,
  };
  // Recorded before the popover is shown, because sinkHelp in the catch does nothing without a
  // record.
  floating.set(help, record);
  try {
    content.popover = 'auto';
    content.dataset.helpTopLayer = 'true';
    content.showPopover();
    place(help, record);
    record.dialog?.addEventListener('close', close);
  } catch {
    sinkHelp(help);
  }
}

/** Whether a tap was only to get rid of the card: what lies beside it was hardly meant. */
export function isBesideHelp(target: EventTarget | null): boolean {
  return floating.size > 0 && standsOverPage() && target instanceof Element && !target.closest('.help-popover');
}

/** Puts the card back into its place in the page. */
export function sinkHelp(help: HTMLDetailsElement): void {
  const record = floating.get(help);
  if (!record) return;
  // Removed first, so that the toggle event caused by hidePopover finds the card no longer
  // floating, and a repeated call returns early.
  floating.delete(help);
  const { content, dialog, closeWithDialog } = record;
  dialog?.removeEventListener('close', closeWithDialog);
  // The browser may have hidden the card already, after a click beside it.
  if (content.matches(':popover-open')) content.hidePopover();
  content.popover = null;
  delete content.dataset.helpTopLayer;
  for (const name of properties) content.style.removeProperty(`--help-float-${name}`);
}

export function placeFloatingHelp(): void {
  for (const [help, record] of floating) place(help, record);
}

export function viewport(): Viewport {
  const seen = window.visualViewport;
  return seen
    ? { left: seen.offsetLeft, top: seen.offsetTop, width: seen.width, height: seen.height }
    : { left: 0, top: 0, width: innerWidth, height: innerHeight };
}

function place(help: HTMLDetailsElement, { content, width, maxHeight, rightAligned }: Floating): void {
  const seen = viewport();
  const set = (name: (typeof properties)[number], pixels: number): void =>
    content.style.setProperty(`--help-float-${name}`, `${pixels}px`);
  const cardWidth = Math.max(1, Math.min(width, seen.width - 24));
  // Width and height limit are set before the height is read below, since a narrower card wraps
  // into more lines. The 24 px are the 12 px margin that placeHelp keeps on both sides.
  set('width', cardWidth);
  set('max-height', Math.max(1, Math.min(maxHeight, seen.height - 24)));
  const anchor = help.querySelector('summary')?.getBoundingClientRect();
  if (!anchor) return;
  const card: HelpPlace = { width: cardWidth, height: content.getBoundingClientRect().height, rightAligned };
  const { left, top } = placeHelp(card, anchor, seen, standsOverPage());
  set('left', left);
  set('top', top);
}
