/*
 * Offers the register over HTTP: the choices for the form, the lookup by barcode, and an account's
 * own filings to list, add and delete. Input is checked and brought into one form here, then
 * handed to the functions in reports.ts, which keep the limit and the states. They are also given
 * a function that tells whether shops of different owners sell a product, as this needs the shops'
 * own databases.
 */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { filingProblem, normalName, numberProblem } from '../../client/tools/warnings/filing-rules';
import {
  noProductRisk,
  type ProductRiskConfig,
  type ProductRiskFiling,
  type ProductRiskReport,
  productRiskPaths,
} from '../../contract/product-risk';
import type { Day, Id } from '../../contract/values';
import { callerOf } from '../core/sign-ins';
import { allResources } from '../database/grants';
import { invalidInput, notFound } from '../requests/errors';
import { type Fields, fieldsOf } from '../requests/input';
import type { Shop } from '../shop';
import { findProduct } from '../store/product-records';
import { storeDay } from '../store/store-time';
import { filingChoices } from './configuration';
import { addReport, deleteReport, type IsSold, publishedReports, publishKnownGoods, reportsOf } from './reports';

/** A register of faulty goods that all shops share. It knows goods by their number, and tells nobody who filed. */
export function productRiskRoutes(app: FastifyInstance, shop: Shop): void {
  const { db } = shop;

  app.get(
    productRiskPaths.config,
    (): ProductRiskConfig => ({ filing_now: new Date(shop.now()).toISOString(), ...filingChoices }),
  );

  app.get(
    `${productRiskPaths.products}:barcode`,
    (request: FastifyRequest<{ Params: { barcode: string } }>): { barcode: string; items: ProductRiskReport[] } => {
      // The result isn't used, because the answer is the same whoever asks.
      callerOf(request);
      const barcode = request.params.barcode.trim();
      const problem = numberProblem(barcode);
      if (problem) throw invalidInput(problem, 'barcode');
      const items = publishedReports(db, barcode);
      // Nothing published is answered like nothing filed, so a waiting or deleted report doesn't
      // show itself.
      if (items.length === 0) throw notFound(noProductRisk);
      return { barcode, items };
    },
  );

  app.get(productRiskPaths.reports, (request): { items: ProductRiskReport[] } => {
    const caller = callerOf(request);
    // Must come before the reading, so that the list already shows what has just been published.
    publishKnownGoods(db, caller.accountId, soldBy(shop));
    return { items: reportsOf(db, caller.accountId) };
  });

  app.post(productRiskPaths.reports, (request): ProductRiskReport => {
    const caller = callerOf(request);
    const filing = readFiling(fieldsOf(request.body), storeDay(shop.now()));
    return addReport(db, caller.accountId, filing, shop.now(), soldBy(shop));
  });

  app.delete(
    `${productRiskPaths.reports}/:id`,
    (request: FastifyRequest<{ Params: { id: Id } }>, reply): FastifyReply => {
      deleteReport(db, callerOf(request).accountId, request.params.id);
      return reply.status(204).send();
    },
  );
}

/** Of shops whose computer answers now. */
const soldBy =
  (shop: Shop): IsSold =>
  (barcode) => {
    // The order of the two conditions matters: a shop that can't be reached is passed over before
    // its store is opened.
    const owners = allResources(shop.db)
      .filter((resource) => shop.host.reaches(resource) && findProduct(shop.stores.of(resource.id), barcode))
      .map(({ owner_id }) => owner_id);
    // Counts owners, not shops: owners A, A and B give two and true, while A and A give one and
    // false. One owner with several shops can't vouch for a product alone.
    return new Set(owners).size > 1;
  };

function readFiling(fields: Fields, today: Day): ProductRiskFiling {
  // Comes first, so without consent nothing else of the filing is read.
  if (!fields.flag('accepted_warning')) throw invalidInput('请先阅读并同意备案提示。', 'accepted_warning');
  const { country_options, issue_options } = filingChoices;
  const countries = country_options.map(({ value }) => value);
  const chosen = fields.texts('issue_tags', issue_options.length);
  if (chosen.some((issue) => !issue_options.includes(issue)))
    throw invalidInput('不良问题只能从列出的选项中选择', 'issue_tags');
  // Brings equal filings to equal text, which the repeat check in addReport relies on. The issues
  // take the order of the options and lose duplicates: 过期, 漏气, 过期 becomes 漏气, 过期. Dates and notes
  // left empty become null.
  const filing: ProductRiskFiling = {
    barcode: fields.keptText('barcode'),
    product_name: normalName(fields.keptText('product_name')),
    color: fields.oneOf('color', ['pink', 'blue'], '颜色只能选择粉色或蓝色'),
    country: fields.has('country') ? fields.oneOf('country', countries, '请从列出的国家中选择') : null,
    issue_tags: issue_options.filter((issue) => chosen.includes(issue)),
    transaction_start_date: fields.keptText('transaction_start_date') || null,
    transaction_end_date: fields.keptText('transaction_end_date') || null,
    note: fields.keptText('note') || null,
  };
  // Runs on the finished filing, so it judges the name and the issues as they will be stored.
  const problem = filingProblem(filing, today);
  if (problem) throw invalidInput(problem.message, problem.field);
  return filing;
}
