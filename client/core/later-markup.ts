import { rawHtml, setHtml } from './dom';

/**
 * A page starts sooner when its hidden parts aren't in it yet. Until somebody opens them, or the page stands, there is
 * only a `<template data-area="…">` in their place. The build lets the markup of an area that loads later come with its
 * program.
 */

const waiting = new Map<string, (() => void)[]>();

const templatesOf = (area: string): NodeListOf<HTMLTemplateElement> =>
  document.querySelectorAll(`template[data-area="${area}"]`);

/** Runs once the area's markup is in the page: at once where nothing of it waits. */
export function withMarkup(area: string, run: () => void): void {
  if (templatesOf(area).length) waiting.set(area, [...(waiting.get(area) ?? []), run]);
  else run();
}

/**
 * Puts the area's markup into the page and starts what belongs to it; false when it is there already. `parts` are those
 * that came with the area's program.
 */
export function insertMarkup(area: string, parts: readonly string[] = []): boolean {
  const templates = templatesOf(area);
  for (const template of templates) {
    const part = parts[Number(template.dataset.part)];
    if (part !== undefined) setHtml(template, rawHtml(part));
    template.replaceWith(template.content);
  }
  for (const run of waiting.get(area) ?? []) run();
  waiting.delete(area);
  return templates.length > 0;
}
