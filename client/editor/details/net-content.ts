import { editorPaths, type PosProductNetDetails, productParts } from '../../../contract/editor';
import { errorStatus } from '../../core/requests/error';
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
  const read = (): Promise<PosProductNetDetails> => services.api(path, options);
  const stored = await read();
  if (holds(stored, input)) return stored;
  const { gid, resource, version } = stored;
  try {
    return await services.api(path, {
      ...options,
      method: 'PATCH',
      json: { gid, resource, version, ...input },
    });
  } catch (error) {
    // Browsers send a write again by themselves when its line breaks: the first one may have changed the version.
    if (errorStatus(error) !== 409) throw error;
    const newest = await read();
    if (holds(newest, input)) return newest;
    throw error;
  }
}

const holds = (stored: PosProductNetDetails, input: NetContentInput): boolean =>
  Object.entries(input).every(([name, value]) => String(Reflect.get(stored, name) ?? '') === String(value ?? ''));
