/**
 * A page starts sooner when its hidden parts aren't in it yet. Their markup waits in `<template data-area="…">` until
 * somebody opens them, or until the page stands.
 */

const waiting = new Map<string, (() => void)[]>();

const templatesOf = (area: string): NodeListOf<HTMLTemplateElement> =>
  document.querySelectorAll(`template[data-area="${area}"]`);

/** Runs once the area's markup is in the page: at once where nothing of it waits. */
export function withMarkup(area: string, run: () => void): void {
  if (templatesOf(area).length) waiting.set(area, [...(waiting.get(area) ?? []), run]);
  else run();
}

/** Puts the area's markup into the page and starts what belongs to it; false when it is there already. */
export function insertMarkup(area: string): boolean {
  const templates = templatesOf(area);
  for (const template of templates) template.replaceWith(template.content);
  for (const run of waiting.get(area) ?? []) run();
  waiting.delete(area);
  return templates.length > 0;
}
