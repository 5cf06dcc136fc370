/*
 * Sets up the page on which the tests of the templates run. `beginTemplates` puts in the panels,
 * replaces the app's bridge and the drawing of labels with simple objects, and then publishes and
 * starts the real library with `host`. Tests read the mocks of `host` and the texts in `notices`,
 * which live as long as the module, so each test has to clear what it counts.
 */
import { vi } from 'vitest';
import type { LabelLayout } from '../../contract/label-layout';
import type { LabelPrintScope } from '../../contract/label-print';
import { element } from '../ui/page-under-test';
import designer from './designer/panel.html?raw';
import library from './library/panel.html?raw';
import { publishTemplates } from './library/start';
import type { LabelTemplates, LabelTemplatesHost } from './services';

/** For page tests: the sub-page of the templates, and labels that consist of a price. */

export const scopeOf = (database = '7', actor_key = 'demo'): LabelPrintScope => ({
  ...{ resource_id: database, device_id: 'device-1', source_platform: 'WEB', actor_key },
  ...{ author_kind: 'owner', can_print: true },
});

const plainLayout = (paper: { width_mm: number; height_mm: number; margin_mm: number }): LabelLayout => ({
  schema: 1,
  paper: { ...paper, orientation: 'portrait' },
  label: paper,
  grid: { rows: 1, columns: 1 },
  objects: [
    {
      type: 'field',
      id: 'price',
      field: 'final_price',
      font_size_pt: 30,
      ...{ x_mm: 10, y_mm: 10, width_mm: 20, height_mm: 10 },
    },
  ],
});

/**
 * `satisfies` checks the object against the interface but keeps the mocks' own types, so tests can
 * reach `mock.calls`.
 */
export const host = {
  contextKey: () => 'demo',
  current: () => ({}),
  defaultChanged: vi.fn<() => void>(),
  previewLayout: vi.fn<LabelTemplatesHost['previewLayout']>(),
  apply: vi.fn<LabelTemplatesHost['apply']>(),
} satisfies LabelTemplatesHost;

export const notices: string[] = [];

export function templates(): LabelTemplates {
  const { VarnoLabelTemplates: published } = window;
  if (!published) throw new Error('No templates are published.');
  return published;
}

/** Once a page. */
export function beginTemplates(): void {
  // The panels must be there before `init`, which looks up their elements to add its listeners.
  document.body.innerHTML = `<section id="labels">${library}${designer}</section>`;
  vi.stubGlobal('LumatraAppBridge', { notice: (text: string) => notices.push(text) });
  vi.stubGlobal('VarnoLabelDrawing', {
    loadFonts: async () => {},
    fields: () => ({}),
    plainFonts: () => ({ name: 10, price: 30, specification: 8 }),
    plainLayout,
    // An empty canvas and no problems: each layout counts as one that can be drawn.
    draw: () => ({ canvas: document.createElement('canvas'), problems: new Map() }),
  });
  publishTemplates();
  templates().init(host);
}

export const press = (selector: string): void => element<HTMLButtonElement>(selector).click();

/**
 * Goes through the dialog as a user does; `roll-2` is the third size of the rolls.
 */
export function createTemplate(size: string): void {
  press('#newTemplate');
  press(`[data-size="${size}"]`);
}
