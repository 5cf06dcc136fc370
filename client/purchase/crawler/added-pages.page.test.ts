/*
 * Checks when showCustomCrawlers keeps a card and when it builds a new one. Both pages have id 1,
 * so the number can't tell one shop's page from the other's; only the identity does.
 */
import { beforeEach, expect, test } from 'vitest';
import type { CustomCrawler } from '../../../contract/crawlers';
import type { ScopedIdentity } from '../../core/identity';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { showCustomCrawlers } from './added-pages';

let shop = '';
const page = (name: string): CustomCrawler => ({
  ...{ id: '1', supplier: 'page-1', name, url: 'https://once.test/', url_label: 'once.test' },
  ...{ has_logo: false, logo_url: '', collected_fields: [] },
});
const card = (): HTMLElement => element('[data-added-page="1"]');

beforeEach(() => {
  document.body.innerHTML = '<div id="customCrawlerList"></div>';
  // Reads `shop` at each call, so assigning the variable is enough to move to another shop.
  provide({ currentScopedIdentity: () => ({ resource_id: shop }) as ScopedIdentity });
});

test('a card stays as it was opened, and gives way to the other shop’s page of the same number', () => {
  shop = 'a';
  showCustomCrawlers([page('Once')]);
  const opened = card();
  showCustomCrawlers([page('Once')]);
  expect(card()).toBe(opened);
  shop = 'b';
  showCustomCrawlers([page('Avellaneda')]);
  expect(card().getAttribute('aria-label')).toBe('Avellaneda');
});
