import type { FastifyInstance, FastifyRequest } from 'fastify';
import {
  editorPaths,
  type PosProductEditorDetails,
  type PosProductNetDetails,
  productParts,
} from '../../contract/editor';
import {
  type PosProductEditorSaveReply,
  type PosProductSaveReply,
  savingCodes,
  type UnfinishedSaves,
} from '../../contract/saving';
import { changeDetails, netDetails, readDetails, saveEditor } from '../editor/details';
import { Refusal } from '../requests/errors';
import { type ProductWrite, productWrite, saveOnce } from '../rights/product-writes';
import { requireStoreAccess } from '../rights/store-access';
import { changeProduct, createProduct } from '../store/save-product';

type ProductRequest = FastifyRequest<{ Params: { barcode: string }; Querystring: { scope?: string } }>;
const product = `${editorPaths.product}:barcode`;

export function savingRoutes(app: FastifyInstance): void {
  app.post(editorPaths.products, (request): PosProductSaveReply => {
    const write = productWrite(request, 'create_product');
    return saveOnce(write, requestId(write), ['create'], () => {
      const created = createProduct(write, write.fields);
      write.access.publishChange('product', created.barcode);
      return { product: created, editor_details: readDetails(write.db, write.resourceId, created) };
    });
  });

  app.patch(product, (request: ProductRequest): PosProductSaveReply => {
    const write = productWrite(request, 'edit_product');
    const { barcode } = request.params;
    return saveOnce(write, requestId(write), ['change', barcode], () => {
      const changed = changeProduct(write, barcode, write.fields);
      write.access.publishChange('product', barcode);
      return { product: changed };
    });
  });

  app.post(product + productParts.editorSave, saveFromEditor);
  app.post(product + productParts.replaySave, saveFromEditor);

  app.get(product + productParts.editorSaves, (request): UnfinishedSaves => {
    requireStoreAccess(request, 'edit_product');
    // Each save is one transaction: there is nothing between begun and done.
    return { items: [] };
  });

  app.patch(
    product + productParts.editorDetails,
    (request: ProductRequest): PosProductEditorDetails | PosProductNetDetails => {
      const write = productWrite(request, 'edit_product');
      const { barcode } = request.params;
      const details = write.db
        .transaction(() => {
          const changed = changeDetails(write, barcode, write.fields);
          write.access.publishChange('product', barcode);
          return changed;
        })
        .immediate();
      return request.query.scope === 'net' ? netDetails(details) : details;
    },
  );
}

const requestId = ({ fields }: ProductWrite): string => fields.text('request_id', { max: 200 });

function saveFromEditor(request: ProductRequest): PosProductEditorSaveReply {
  const write = productWrite(request, 'edit_product');
  const { barcode } = request.params;
  try {
    return saveOnce(write, requestId(write), ['editor', barcode], () => {
      const saved = saveEditor(write, barcode, write.fields);
      write.access.publishChange('product', barcode);
      return saved;
    });
  } catch (error) {
    throw error instanceof Refusal ? nothingWritten(error) : error;
  }
}

/** The editor holds on to a save whose outcome it doesn't know; this tells it to let go, so that the input can change. */
const nothingWritten = ({ status, reply }: Refusal): Refusal =>
  new Refusal(status, { ...reply, code: savingCodes.baseFailed });
