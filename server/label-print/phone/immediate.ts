/*
 * Gathers in one answer what a phone needs to work out a label's texts and draw it: the product,
 * its region, the phone's own profiles, the unit names and the tax rates. On the way it hands the
 * same label to the server's own drawing, without waiting for a result.
 */
import type { Database } from 'better-sqlite3';
import type { ImmediateLabelContext, LabelPrintScope } from '../../../contract/label-print';
import { notFound } from '../../requests/errors';
import type { StoreAccess } from '../../rights/store-access';
import { prepareDrawing } from '../drawing/draw-labels';
import type { JobPlace } from '../jobs/job-records';
import { drawingOf } from '../jobs/orders';
import { printerProfiles } from '../printers/profiles';

/** With this a phone draws a product's label by itself, dot for dot as it is drawn here once the product is saved. */
export async function immediateContext(
  access: StoreAccess,
  place: JobPlace,
  scope: LabelPrintScope,
  barcode: string,
): Promise<ImmediateLabelContext> {
  // One barcode is asked for, so the first entry is the product, and an empty answer means that
  // there is none.
  const [labelled] = await access.ask('productsOnLabels', [barcode]);
  if (!labelled) throw notFound('没有找到该商品');
  const { product, region } = labelled;
  const profiles = printerProfiles(place).filter(({ target_device_id }) => target_device_id === place.deviceId);
  // What a phone can't draw is drawn here, a moment from now.
  const [profile] = profiles;
  // Prepared for the first of the phone's profiles, as a single copy; a phone without a profile
  // still gets the rest of the answer.
  if (profile) prepareDrawing(place.accountId, drawingOf(place.db, profile, [{ ...labelled, copies: 1 }]));
  return {
    scope,
    server_now: new Date(place.now).toISOString(),
    profiles,
    product: { ...product, _design_fields: { unit_code: product.unit_code } },
    units: unitNames(access.db),
    region,
    tax_rates: taxRates(access.db),
  };
}

const unitNames = (db: Database): ImmediateLabelContext['units'] =>
  Object.fromEntries(
    db
      .prepare<[], { code: string; name: string }>('SELECT code, name FROM units')
      .all()
      .map(({ code, name }) => [code, { name }]),
  );

/**
 * Keys are 'main/' for a main category and 'main/sub' for one below it, which takes the main
 * category's rate if it has none itself. A rate of 1050 on '02' gives '02/' → '10.5'. `raw`
 * returns rows as pairs, the shape that `fromEntries` takes.
 */
const taxRates = (db: Database): ImmediateLabelContext['tax_rates'] =>
  Object.fromEntries(
    db
      .prepare<[], [string, string]>(
        `SELECT code || '/', CAST(tax_rate_bp / 100.0 AS TEXT) FROM categories WHERE parent_id IS NULL
         UNION ALL
         SELECT c.code || '/' || s.code, CAST(coalesce(s.tax_rate_bp, c.tax_rate_bp) / 100.0 AS TEXT)
         FROM categories s JOIN categories c ON c.id = s.parent_id`,
      )
      .raw()
      .all(),
  );
