/*
 * Registers the HTTP routes that create a product, change it, save it from the editor and list its
 * unfinished saves. The writing handlers spelled out here first call productWrite with the right
 * they need, then write and publish the change. Creating and plain changing go through saveOnce
 * under the request's id, while the editor's details are written in a transaction of their own.
 */
import type { FastifyInstance } from 'fastify';
import {
  editorPaths,
  type PosProductEditorDetails,
  type PosProductNetDetails,
  productParts,
} from '../../contract/editor';
import type { PosProductSaveReply, UnfinishedSaves } from '../../contract/saving';
import { changeDetails, netDetails, readDetails } from '../editor/details';
import { productWrite, saveOnce } from '../rights/product-writes';
import { requireStoreAccess } from '../rights/store-access';
import { unfinishedSaves } from '../store/begun-saves';
import { requireProduct } from '../store/product-records';
import { changeProduct, createProduct } from '../store/save-product';
import { type ProductRequest, requestId, saveFromEditor } from './editor-save';

const product = `${editorPaths.product}:barcode`;

export function savingRoutes(app: FastifyInstance): void {
  app.post(editorPaths.products, (request): PosProductSaveReply => {
    const write = productWrite(request, 'create_product');
    // The list tells saveOnce which operation the id belongs to. A change adds its barcode, which
    // a new product doesn't have in its path.
    return saveOnce(write, requestId(write), ['create'], () => {
      const created = createProduct(write, write.fields);
      // Taken from the created record, since this route's path carries no barcode.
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

  app.get(product + productParts.editorSaves, (request: ProductRequest): UnfinishedSaves => {
    const { db } = requireStoreAccess(request, 'edit_product');
    // The barcode is resolved to the product's gid first, because begun saves are looked up by
    // gid.
    return { items: unfinishedSaves(db, requireProduct(db, request.params.barcode).gid) };
  });

  app.patch(
    product + productParts.editorDetails,
    (request: ProductRequest): PosProductEditorDetails | PosProductNetDetails => {
      const write = productWrite(request, 'edit_product');
      const { barcode } = request.params;
      // Immediate takes the write lock at the start, so no other connection can write between what
      // changeDetails reads and what it stores. A throw inside rolls everything back.
      const details = write.db
        .transaction(() => {
          const changed = changeDetails(write, barcode, write.fields);
          write.access.publishChange('product', barcode);
          return changed;
        })
        .immediate();
      // The scope shapes only the answer: the same change has been stored either way.
      return request.query.scope === 'net' ? netDetails(details) : details;
    },
  );
}
