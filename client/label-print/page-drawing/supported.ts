import { type LabelLayout, type LabelTemplate, mostLabelObjects } from '../../../contract/label-layout';

const drawn = ['text', 'field', 'barcode', 'line', 'rect'];

/** Whether a phone prints the template by itself: one label on the paper, without frames, photos and spaced letters. */
export function isSupported(template: LabelTemplate): template is LabelTemplate & { design_layout: LabelLayout } {
  const layout = template.design_layout;
  if (layout?.schema !== 1 || layout.grid.rows !== 1 || layout.grid.columns !== 1) return false;
  return layout.objects.length <= mostLabelObjects && layout.objects.every(isPlain);
}

/** Templates are kept on the device: one of a later version may have what this one has never heard of. */
function isPlain(object: object): boolean {
  const { type, text_layout, letter_spacing_mm, border_preset, fill_color, border_color, only_with, only_without } =
    object as Record<string, unknown>;
  return (
    drawn.includes(String(type)) &&
    (text_layout ?? 'lines') === 'lines' &&
    !letter_spacing_mm &&
    (border_preset ?? 'none') === 'none' &&
    !fill_color &&
    !border_color &&
    !only_with &&
    !only_without
  );
}
