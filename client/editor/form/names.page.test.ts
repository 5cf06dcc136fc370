/*
 * Tests the name fields of the editor on a real form: which value a legacy product shows in which
 * field, what is saved from them, and where the cells stand for each mode and host. Each test
 * opens a fresh form, calls the provided services as the editor would, and then reads the fields,
 * the changes or the order of the cells.
 */
import { afterEach, expect, test } from 'vitest';
import type { PosProductMetadata } from '../../../contract/editor';
import type { PosProductFields } from '../../../contract/saving';
import { editorForm } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { pretendHost } from '../../ui/page-under-test';
import { fillPosProductSelects } from '../choices/fill-selects';
import { field, metadata, openForm } from '../form-under-test';
import type { EditorMode } from '../services';

/**
 * category_snapshot_required makes a new product count as legacy; legacy_note_on_create set to
 * false is what holds back its note.
 */
const legacy: PosProductMetadata = {
  ...metadata,
  category_snapshot: '',
  category_snapshot_required: true,
  legacy_note_supported: true,
  legacy_note_on_create: false,
};

function open(mode: EditorMode = 'edit'): HTMLFormElement {
  openForm(mode);
  const form = editorForm();
  if (!form) throw new Error('There is no form.');
  return form;
}

const names = (): string[] => [field('additional_info').value, field('chinese_name').value];

/**
 * The service rewrites the object it is given and returns nothing, so the changes are built from
 * the fields first and handed back afterwards.
 */
function changesOf(form: HTMLFormElement, options?: { offline?: boolean }): Partial<PosProductFields> {
  const changes = { additional_info: field('additional_info').value, chinese_name: field('chinese_name').value };
  services.posLegacyNameChanges(form, changes, options);
  return changes;
}

test('a legacy product shows its names under the usual fields and saves them where they belong', () => {
  const form = open();
  // The two values cross over: legacy_note lands in the field additional_info, and additional_info
  // in the field chinese_name.
  services.setPosLegacyNameFields(form, true, { legacy_note: 'nota', additional_info: '葵花籽油' });
  expect([names(), field('additional_info').maxLength]).toEqual([['nota', '葵花籽油'], 255]);
  field('chinese_name').value = ' 橄榄油 ';
  // Online the key chinese_name stays in the changes, with its spaces, hence a partial match.
  expect(changesOf(form)).toMatchObject({ additional_info: '橄榄油', legacy_note: 'nota' });
  field('additional_info').value = '';
  // An emptied note of an existing product is sent as an empty text, so that it can be cleared.
  expect(changesOf(form).legacy_note).toBe('');
  // Offline the key chinese_name is removed and no legacy_note is added; toEqual would show either
  // of them.
  expect(changesOf(form, { offline: true })).toEqual({ additional_info: '橄榄油' });

  services.setPosLegacyNameFields(form, false);
  // Without legacy names the changes pass through untouched, so the spaces around the Chinese name
  // are still there.
  expect([field('additional_info').maxLength, changesOf(form)]).toEqual([
    128,
    { additional_info: '', chinese_name: ' 橄榄油 ' },
  ]);
});

test('a new legacy product is saved without a note that its database can not take yet', () => {
  const form = open('create');
  fillPosProductSelects(legacy);
  // There is no draft, so the answer comes from the metadata alone.
  expect(services.configureNewPosNameFields(form, legacy)).toBe(true);
  expect(field('additional_info').readOnly).toBe(true);
  expect(changesOf(form)).not.toHaveProperty('legacy_note');
  // readOnly holds back the user, not a script, so the test can still bring a note as far as the
  // check at saving.
  field('additional_info').value = 'nota';
  expect(() => changesOf(form)).toThrow('备注');
  // A product created offline may carry its note, with the same metadata that made the line above
  // throw.
  form.dataset.offlineCreate = 'true';
  expect(changesOf(form).legacy_note).toBe('nota');
});

/**
 * A cell is known by its data-pos-field, a row by its id.
 */
const cells = (column: string): (string | undefined)[] =>
  [...document.querySelectorAll<HTMLElement>(`${column} > *`)].map(({ dataset, id }) => dataset.posField ?? id);

afterEach(() => pretendHost());

test('who creates a product at a desk has its short name among the names', () => {
  open();
  services.arrangePosEditorFields('create');
  // The slice leaves out the barcode cell, which isn't in the lists of the arrangement and stays
  // in front.
  expect(cells('#posEditorMainFields').slice(1, 5)).toEqual(['name', 'chinese_name', 'short_name', 'spec_unit']);
  // Without a mode the edit layout applies, and the same short_name cell moves back to the
  // details.
  services.arrangePosEditorFields();
  expect(cells('#posEditorMainFields')).toEqual([
    'posEditorBarcodeField',
    'name',
    'chinese_name',
    'spec_unit',
    'posEditorCategoryRow',
    'posEditorCartonRow',
    'posEditorTaxRow',
    'posEditorSaleRow',
    'posEditorPromotionSummary',
    'price_tools',
  ]);
  expect(cells('#posEditorAdvancedFields').slice(0, 2)).toEqual(['additional_info', 'short_name']);
  pretendHost('VarnoWindows/2.0');
  // On this host create gives the standard order, with additional_info first; on the Android one
  // below, short_name comes first.
  services.arrangePosEditorFields('create');
  expect(cells('#posEditorAdvancedFields').slice(0, 2)).toEqual(['additional_info', 'short_name']);
  pretendHost('VarnoAndroid/3.0');
  services.arrangePosEditorFields('create');
  expect(cells('#posEditorAdvancedFields').slice(0, 2)).toEqual(['short_name', 'additional_info']);
});
