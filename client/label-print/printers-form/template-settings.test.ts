/*
 * Tests how the paper of a template is laid over the paper set on a printer. Size, margin and
 * orientation come from the template, while the resolution stays; detection and gap change only
 * when a sheet of several labels comes or goes.
 */
import { expect, test } from 'vitest';
import type { LabelLayout, LabelTemplate } from '../../../contract/label-layout';
import type { LabelPaper } from '../../../contract/label-print';
import { paperOfTemplate } from './template-settings';

const roll: LabelPaper = {
  ...{
    width_mm: 60,
    height_mm: 40,
    margin_mm: 1,
    dpi: 300,
    orientation: 'landscape',
    detection: 'black_mark',
    gap_mm: 4,
  },
};
const layout = (width_mm: number, height_mm: number, columns: number, orientation: 'portrait' | 'landscape') =>
  ({ paper: { width_mm, height_mm, margin_mm: 0.5, orientation }, grid: { rows: 1, columns } }) as LabelLayout;
const template = (design_layout?: LabelLayout) =>
  ({ width: 50, height: 25, margin: 2, ...(design_layout && { design_layout }) }) as LabelTemplate;

test.each([
  ['its own size without a layout', template(), { width_mm: 50, height_mm: 25, margin_mm: 2, orientation: 'portrait' }],
  [
    'the paper of its layout, as it lies in the printer',
    template(layout(80, 50, 1, 'landscape')),
    { width_mm: 50, height_mm: 80, margin_mm: 0.5, orientation: 'landscape' },
  ],
])('a template brings %s and leaves the rest', (_what, chosen, size) => {
  // Compared as a whole, so the dpi of 300, the black mark and the gap of 4 have to survive as
  // well.
  expect(paperOfTemplate(chosen, { paper: roll })).toEqual({ ...roll, ...size });
});

test('a sheet of labels has no gaps, and the roll after it has some again', () => {
  // One row of three columns makes 3 labels, and more than one is a sheet.
  const sheet = layout(210, 297, 3, 'portrait');
  const paper = paperOfTemplate(template(sheet), { paper: roll });
  expect([paper.detection, 'gap_mm' in paper]).toEqual(['continuous', false]);
  // The paper is continuous by now, and only the layout beside it tells that a sheet was the
  // cause. The roll gets a gap of 2, not the black mark of 4 from before the sheet.
  expect(paperOfTemplate(template(), { paper, design_layout: sheet })).toMatchObject({ detection: 'gap', gap_mm: 2 });
});
