/*
 * Tests how the chosen printer is brought in line with the default template of this device. The
 * profiles request is answered from one record in stored: a read returns it, a PUT replaces it and
 * gives it a longer version. Tests replace stored themselves to act as another device, then
 * compare what was sent with what page.profile holds.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { LabelLayout, LabelTemplate } from '../../../contract/label-layout';
import type { PrinterProfile, ProfileSave } from '../../../contract/label-print';
import { renderProfiles, selectProfile } from '../workbench-printer/profile-choice';
import { page } from '../workbench-state/page';
import { answers, beginLabels, printerProfile, scopeOf, sentTo } from '../workbench-under-test';
import { compileProfileLayout, syncDefaultTemplateProfile } from './template-profile';

const layoutWith = (object: object = {}): LabelLayout => ({
  schema: 1,
  paper: { width_mm: 50, height_mm: 25, margin_mm: 0, orientation: 'portrait' },
  label: { width_mm: 50, height_mm: 25 },
  grid: { rows: 1, columns: 1 },
  objects: [{ type: 'text', id: 'a', x_mm: 0, y_mm: 0, width_mm: 9, height_mm: 9, text: 'Oferta', ...object }],
});
const template: LabelTemplate = {
  ...{ id: 't', name: 'Góndola', width: 50, height: 25, margin: 0, nameFont: 8, priceFont: 20, specFont: 5 },
  design_layout: layoutWith(),
};
/**
 * Reading goes to the same address, so only PUT requests count as saves.
 */
const saves = () => sentTo('profiles').flatMap(({ method, body }) => (method === 'PUT' ? [body as ProfileSave] : []));
let stored: PrinterProfile;

beforeEach(() => {
  beginLabels();
  document.body.innerHTML = '<select id="lpProfile"></select>';
  vi.stubGlobal('VarnoLabelDesigner', undefined);
  // A new copy for every call keeps the tests from changing the shared template.
  vi.stubGlobal('VarnoLabelTemplates', { getDefault: () => structuredClone(template) });
  stored = printerProfile();
  answers.set('profiles', ({ method, body }: { method?: string; body?: unknown }) => {
    if (method !== 'PUT') return { profiles: [stored] };
    const { profile } = JSON.parse(String(body)) as ProfileSave;
    // Version 1 becomes 1+ with the first save, so the version alone tells whether one took place.
    stored = printerProfile({ ...profile, version: `${stored.version}+` });
    return stored;
  });
  Object.assign(page, { initialised: true, scope: scopeOf('7'), profiles: [stored] });
  renderProfiles();
  selectProfile('profile-1');
});

test('the chosen printer takes over the default template, once', async () => {
  await syncDefaultTemplateProfile();
  // This call reads a record whose paper, fonts and layout already match the template, so it sends
  // nothing and one save remains.
  await syncDefaultTemplateProfile();
  expect(saves()).toHaveLength(1);
  expect(page.profile).toMatchObject({
    version: '1+',
    queue_name: 'Etiquetas',
    paper: { width_mm: 50, height_mm: 25, dpi: 203 },
    fonts: { name: 8, price: 20, specification: 5 },
    design_layout: template.design_layout,
  });
});

test('what another device has made of the printer meanwhile is read, and made good again', async () => {
  await syncDefaultTemplateProfile();
  // Another device's record has taken the place of version 1+. The next call has to save over 7,
  // the version it has just read, and not over the one known from before.
  stored = printerProfile({ version: '7' });
  await syncDefaultTemplateProfile();
  expect(saves().map(({ expected_version }) => expected_version)).toEqual(['1', '7']);
  expect(page.profile?.paper.width_mm).toBe(50);
});

test('without a template the printer prints as it is set now', async () => {
  vi.stubGlobal('VarnoLabelTemplates', { getDefault: () => null });
  // The width of 80 is the other device's. Having no default template, this device sends nothing
  // and adopts the newer record as it is.
  stored = printerProfile({ version: '7', paper: { ...stored.paper, width_mm: 80 } });
  await syncDefaultTemplateProfile();
  expect([saves(), page.profile?.version, page.profile?.paper.width_mm]).toEqual([[], '7', 80]);
});

test('a template taken for once stays until it is given up, also when another device has printed between', async () => {
  page.temporaryTemplate = true;
  stored = printerProfile({ version: '7', paper: { ...stored.paper, width_mm: 80 } });
  await syncDefaultTemplateProfile();
  // The page's profile was 60 wide, the stored one 80. With a template taken for once, the page's
  // settings are saved over the stored ones, and adoptProfile puts the flag back after selecting
  // the result.
  expect([page.profile?.paper.width_mm, page.temporaryTemplate]).toEqual([60, true]);
});

test('frames need the designer; anything else is printed without it', () => {
  expect(compileProfileLayout(layoutWith())).toEqual(layoutWith());
  // A fill colour counts among the frame styles, so without the designer the layout is refused
  // rather than printed without its fill.
  expect(() => compileProfileLayout(layoutWith({ fill_color: '#ffff00' }))).toThrow('价签设计器');
});
