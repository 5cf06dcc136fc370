/*
 * Turns the fields of a request into a preset request: one of the known kinds of label, with sides
 * of 10 to 297 mm.
 */
import { type PresetRequest, templateKinds } from '../../../contract/label-print';
import type { Fields } from '../../requests/input';

const longestMm = 297;

export function presetRequest(fields: Fields): PresetRequest {
  const side = { min: 10, max: longestMm, message: `标签的宽和高应为10至${longestMm}毫米。` };
  return {
    template_kind: fields.oneOf('template_kind', templateKinds, '请选择价签的种类。'),
    width_mm: fields.number('width_mm', side),
    height_mm: fields.number('height_mm', side),
  };
}
