/*
 * Reads from the page on screen which keys can be pressed next and whether it is still waiting for
 * something. `keysOnScreen` describes the keys as plain data, since elements can't leave the
 * browser, and `onScreen` turns such a description back into a locator. A description therefore
 * outlives a redrawn page, as long as the key keeps its attribute.
 */
import type { Locator, Page } from '@playwright/test';

/** Keys that lead to a page, or to a part of the one on screen. A new one is found here without being named. */
const keys = [
  'nav.tabs [data-tab]',
  'nav.subtabs > button',
  '.tab-panel.active nav.segments > button',
  '.tab-panel.active [role="tab"]',
].join();

/**
 * `name` is the value of the attribute that identifies the key, not its label; `selector` finds it
 * again by the same attribute.
 */
export interface Key {
  name: string;
  selector: string;
  isOpen: boolean;
  opensDialog: boolean;
}

/**
 * Takes what is there at the moment of the call: `evaluateAll` doesn't wait, and gives an empty
 * list when no key is visible.
 */
export const keysOnScreen = (page: Page): Promise<Key[]> =>
  page
    .locator(keys)
    .filter({ visible: true })
    .evaluateAll((all) =>
      all.map((key) => {
        // The first data attribute with a value identifies the key, as in
        // `button[data-tab="sales"]`. Attributes without a value would not tell one key from
        // another; where none is left, the id serves.
        const marks = [...key.attributes].filter(({ name, value }) => name.startsWith('data-') && value);
        const { name, value } = marks[0] ?? { name: 'id', value: key.id };
        const isOpen = key.matches('[aria-current], [aria-selected="true"]');
        return {
          name: value,
          selector: `button[${name}="${value}"]`,
          isOpen,
          opensDialog: key.ariaHasPopup === 'dialog',
        };
      }),
    );

/**
 * The same key may stand in several menus of which one is shown, so hidden ones are passed over.
 */
export const onScreen = (page: Page, { selector }: Key): Locator =>
  page.locator(selector).filter({ visible: true }).first();

/** Everything on screen that says that something is on its way. */
export const signsOfWaiting = (page: Page): Promise<string[]> =>
  page.evaluate(() => {
    // Text in a transparent or hidden element doesn't count, nor does a text node without a parent
    // element.
    const isSeen = (element: Element | null): boolean =>
      element?.checkVisibility({ opacityProperty: true, visibilityProperty: true }) ?? false;
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    const found: string[] = [];
    for (let node = texts.nextNode(); node; node = texts.nextNode()) {
      const text = node.textContent?.trim() ?? '';
      // At most 30 characters on either side and no full stop: a short notice counts, a longer
      // explanation that happens to contain the word doesn't.
      if (/^[^。]{0,30}正在[^。]{0,30}$/.test(text) && isSeen(node.parentElement)) found.push(text);
    }
    for (const sign of document.querySelectorAll('.busy-ring, .bone, [aria-busy="true"]'))
      if (isSeen(sign)) found.push(`${sign.localName}#${sign.id}.${sign.className}`);
    // The same notice in several places is reported once.
    return [...new Set(found)];
  });
