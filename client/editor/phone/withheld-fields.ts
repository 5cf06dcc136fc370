import { editorField } from '../../core/navigation/product-editor';
import { onLeavingEditorView } from '../opening/modes';

/** Until the editor turns to another product, these fields say that there is something this device may not see. */
export function lockWithheldFields(names: ReadonlySet<string>): void {
  const fields = [...names].map((name) => editorField(name)).filter((field) => field !== null);
  if (fields.length === 0) return;
  const before = fields.map(({ disabled, placeholder }) => ({ disabled, placeholder }));
  for (const field of fields) Object.assign(field, { disabled: true, placeholder: '—' });
  onLeavingEditorView(() => {
    for (const [place, field] of fields.entries()) Object.assign(field, before[place]);
  });
}
