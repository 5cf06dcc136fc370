import { type LabelObject, productFields } from '../../../contract/label-layout';

/** Why an object can't be shown. The drawing names it by its key or id, which nobody knows who looks at a label. */
export function problemText(object: LabelObject, error: unknown): string {
  const message = error instanceof Error ? error.message : String(error);
  const key = ('field' in object && object.field) || object.id;
  return message.endsWith(`：${key}`) ? message.slice(0, -key.length) + nameOf(object, key) : message;
}

const nameOf = (object: LabelObject, key: string): string =>
  object.type === 'text' ? `“${(object.text ?? '').slice(0, 20)}”` : (productFields[key] ?? key);
