import type { FastifyRequest } from 'fastify';
import { type PosProductEditorSaveReply, savingCodes } from '../../contract/saving';
import type { Id } from '../../contract/values';
import { saveDetailsOfEditor, saveEditor, saveProductOfEditor } from '../editor/details';
import { conflict, Refusal } from '../requests/errors';
import { canonicalJson } from '../requests/idempotency';
import { type ProductWrite, productWrite, saveOnce } from '../rights/product-writes';
import { type BegunSave, findBegunSave, forgetBegunSave, keepBegunSave } from '../store/begun-saves';

export type ProductRequest = FastifyRequest<{ Params: { barcode: string }; Querystring: { scope?: string } }>;

export const requestId = ({ fields }: ProductWrite): Id => fields.text('request_id', { max: 200 });

export function saveFromEditor(request: ProductRequest): PosProductEditorSaveReply {
  const write = productWrite(request, 'edit_product');
  const { barcode } = request.params;
  const begun = findBegunSave(write.db, requestId(write));
  if (begun) return completeSave(write, barcode, begun);
  try {
    return saveOnceFromEditor(write, barcode, () => saveEditor(write, barcode, write.fields));
  } catch (error) {
    throw error instanceof Refusal ? nothingWritten(error) : error;
  }
}

function saveOnceFromEditor(
  write: ProductWrite,
  barcode: string,
  save: () => PosProductEditorSaveReply,
): PosProductEditorSaveReply {
  return saveOnce(write, requestId(write), ['editor', barcode], () => {
    const saved = save();
    write.access.publishChange('product', barcode);
    return saved;
  });
}

/** The editor holds on to a save whose outcome it doesn't know; this tells it to let go, so that the input can change. */
function nothingWritten(refusal: Refusal): Refusal {
  const { status, reply } = refusal;
  // Under this id something else was written.
  if (reply.code === savingCodes.requestChanged) return refusal;
  return new Refusal(status, { ...reply, code: savingCodes.baseFailed });
}

function completeSave(write: ProductWrite, barcode: string, begun: BegunSave): PosProductEditorSaveReply {
  const { accountId, payload } = begun;
  if (canonicalJson(payload) !== canonicalJson(write.fields.values))
    throw conflict('同一操作编号的内容已变化，请刷新后重试。', savingCodes.requestChanged);
  const complete = (): PosProductEditorSaveReply =>
    saveOnceFromEditor(write, barcode, () => {
      forgetBegunSave(write.db, requestId(write));
      return saveDetailsOfEditor(write, barcode, write.fields);
    });
  if (accountId === write.access.accountId) return complete();
  // Who began it may still send it again, and hears how it ended.
  const beginner = { ...write, access: { ...write.access, accountId } };
  return saveOnce(beginner, requestId(write), ['editor', barcode], complete);
}

/** Changes the product and leaves its details for later, as a store computer does whose power goes in between. */
export function beginSaveFromEditor(request: ProductRequest): void {
  const write = productWrite(request, 'edit_product');
  const { db, fields, access } = write;
  if (findBegunSave(db, requestId(write))) return;
  db.transaction(() => {
    const { gid, barcode } = saveProductOfEditor(write, request.params.barcode, fields);
    keepBegunSave(db, { gid, accountId: access.accountId, requestId: requestId(write), payload: fields.values });
    access.publishChange('product', barcode);
  }).immediate();
}
