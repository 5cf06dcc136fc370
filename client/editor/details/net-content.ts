import { editorPaths, type PosProductNetDetails, productParts } from '../../../contract/editor';
import { services } from '../../core/services';
import type { NetContentInput } from '../services';
import { checkNetContent } from './combined-save-rules';
import { productOwnsChineseName, typedDetails } from './fields';

/** What a new product gets once it exists: its net content and its Chinese name. */

export function newNetContentInput(): NetContentInput | null {
  const { netQuantity, netUnit, chineseName } = typedDetails();
  checkNetContent(netQuantity, netUnit);
  const input: NetContentInput = {};
  if (netQuantity) Object.assign(input, { net_quantity: netQuantity, net_unit: netUnit });
  if (chineseName && !productOwnsChineseName()) input.chinese_name = chineseName;
  return Object.keys(input).length > 0 ? input : null;
}

/** Writes nothing when the database already has it, so it may be called again after a lost answer. */
export async function saveCreatedNetContent(
  barcode: string,
  input: NetContentInput | null = newNetContentInput(),
  scope: string = services.posProductMetadataCacheKey(),
): Promise<unknown> {
  if (!input) return null;
  const path = `${editorPaths.product}${encodeURIComponent(barcode)}${productParts.editorDetails}?scope=net`;
  const options = { productSaveScopeKey: scope, preserveDatabaseSessionOnForbidden: true };
  const stored = await services.api<PosProductNetDetails>(path, options);
  const isSame = Object.entries(input).every(
    ([name, value]) => String(Reflect.get(stored, name) ?? '') === String(value ?? ''),
  );
  if (isSame) return stored;
  const { gid, resource, version } = stored;
  return services.api(path, {
    ...options,
    method: 'PATCH',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ gid, resource, version, ...input }),
  });
}
