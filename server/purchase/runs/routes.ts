/*
 * Answers questions about price runs: which have results, their rows, their combos, their
 * spreadsheet and the history of crawls. Each handler passes `requirePurchasing` first and works
 * with the store that it returns. Records of runs are read directly from the store's database,
 * while rows, combos and the spreadsheet are asked for through `ask` or the shared pages and
 * awaited. Rows and spreadsheet both get their search from `searchOf`, so the same query means the
 * same run and filters in both. Nothing here starts a crawl.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import {
  type PromotionCombo,
  purchaseColumns,
  purchasePaths,
  type ResultRun,
  type ResultRunIndex,
} from '../../../contract/purchase';
import type { Id } from '../../../contract/values';
import { notFound, Refusal } from '../../requests/errors';
import { type Fields, fieldsOf } from '../../requests/input';
import { sendJson } from '../../requests/json-reply';
import type { Shop } from '../../shop';
import { storeDay } from '../../store/store-time';
import { demoPageRoutes } from '../demonstration/page';
import { requirePurchasing } from '../owner';
import { ResultPages } from './result-pages';
import type { ResultsSearch } from './result-questions';
import { findRun, resultRuns, runHistory } from './run-records';
import { type StoreMetric, storeMetrics } from './store-metrics';

/**
 * Both the limit when none is given and the highest that may be asked for: 2500 rows take three
 * requests, with offsets 0, 1000 and 2000.
 */
const mostRows = 1000;

export function runRoutes(app: FastifyInstance, shop: Shop): void {
  // One for all requests, since the pages of a list come in separate requests and have to fit
  // together.
  const pages = new ResultPages();
  demoPageRoutes(app);

  app.get(purchasePaths.resultRuns, (request): ResultRun[] => resultRuns(requirePurchasing(request).db, shop.now()));

  app.get(purchasePaths.resultRunIndex, (request): ResultRunIndex => {
    return { runs: runsToTakeAlong(request), schema_version: 1, generated_at: new Date(shop.now()).toISOString() };
  });

  app.get(purchasePaths.results, async (request, reply) => {
    const store = requirePurchasing(request);
    const query = fieldsOf(request.query);
    const search = searchOf(query, shop.now(), resultRuns(store.db, shop.now()));
    // No results yet is an ordinary state here and gives an empty list; the spreadsheet answers
    // the same state with "not found".
    if (!search) return [];
    const metrics = query.flag('include_store_metrics') ? metricsOf(query) : [];
    if (query.has('ids')) {
      // "12,3" becomes [12, 3]. The pattern keeps out empty parts as in "12,,3", which `Number`
      // would turn into position 0. Sort, filters and offset play no part in this answer, but the
      // run has been checked by then.
      const positions = query
        .text('ids', { max: 10_000, pattern: /^\d+(,\d+)*$/ })
        .split(',')
        .map(Number);
      const { runId, today } = search;
      return sendJson(reply, await store.ask('purchaseResultRows', { runId, positions, metrics, today }));
    }
    const rows = await pages.page(store, search, {
      offset: query.optionalWhole('offset', { min: 0 }) ?? 0,
      limit: query.optionalWhole('limit', { min: 1, max: mostRows }) ?? mostRows,
      metrics,
    });
    return sendJson(reply, rows);
  });

  app.get(purchasePaths.promotionCombos, (request): Promise<PromotionCombo[]> => {
    const { ask } = requirePurchasing(request);
    return ask('promotionCombos', fieldsOf(request.query).text('run_id'));
  });

  app.get(purchasePaths.resultExport, async (request, reply) => {
    const { ask, db } = requirePurchasing(request);
    const runs = resultRuns(db, shop.now());
    const search = searchOf(fieldsOf(request.query), shop.now(), runs);
    const run = runs.find(({ id }) => id === search?.runId);
    // `searchOf` itself refuses a run that isn't in the list, so this is reached only when there
    // are no results at all.
    if (!search || !run) throw notFound('最近7天没有采集结果，请先采集供应商价格。');
    // Takes the filters and the order of the search, but neither offset nor limit: the file has
    // all rows found, not one page.
    const file = await ask('purchaseSpreadsheet', { ...search, note: run.message });
    // A header can't carry these characters as they are, so they are percent-encoded for
    // `filename*`; the plain name before it is for clients that don't know that form.
    const name = encodeURIComponent(`采购分析 ${run.name} ${search.today}.xlsx`);
    return reply
      .type('application/vnd.openxmlformats-officedocument.spreadsheetml.sheet')
      .header('content-disposition', `attachment; filename="compras-${search.today}.xlsx"; filename*=UTF-8''${name}`)
      .send(Buffer.from(file));
  });

  app.get(purchasePaths.crawlerRuns, (request): ResultRun[] => runHistory(requirePurchasing(request).db, shop.now()));

  app.get<{ Params: { id: Id } }>(`${purchasePaths.crawlerRuns}/:id`, (request): ResultRun => {
    // Finds runs without results too, so that a crawl can be followed while it is open and after
    // it has failed.
    const run = findRun(requirePurchasing(request).db, shop.now(), request.params.id);
    if (!run) throw notFound('没有找到这次采集的记录。');
    return run;
  });
}

/** Every device asks for them; most people have none. What the store's computer can't tell now is no empty list. */
function runsToTakeAlong(request: FastifyRequest): ResultRun[] {
  try {
    return resultRuns(requirePurchasing(request).db, request.server.shop.now());
  } catch (error) {
    // Only "not allowed" and "not found" mean that there is nothing to take along. Any other error
    // goes on, or a device would take a failure for an empty list.
    if (error instanceof Refusal && (error.status === 403 || error.status === 404)) return [];
    throw error;
  }
}

/** Nothing while there are no results at all. */
function searchOf(query: Fields, now: number, runs: readonly ResultRun[]): ResultsSearch | undefined {
  // The runs come newest first, so without a `run_id` it is the one that ended last.
  const runId = query.optionalText('run_id') ?? runs[0]?.id;
  if (runId === undefined) return undefined;
  // `runs` has only those whose offers are still shown: an id that was valid earlier is refused
  // once a newer run has replaced it.
  if (!runs.some(({ id }) => id === runId)) throw notFound('这份结果已过期，或已被新结果覆盖，请重新选择。');
  return {
    runId,
    today: storeDay(now),
    text: query.optionalText('q'),
    status: query.optionalText('status'),
    limit: query.optionalNumber('cost_change_limit'),
    sort: query.has('sort') ? query.oneOf('sort', purchaseColumns) : undefined,
    direction: query.has('direction') ? query.oneOf('direction', ['asc', 'desc'] as const) : undefined,
  };
}

function metricsOf(query: Fields): StoreMetric[] {
  const asked = (query.optionalText('store_metric_fields') ?? '').split(',');
  // Goes through the known metrics, not the asked ones: unknown names drop out, repeated ones
  // count once, and the order is fixed.
  return storeMetrics.filter((metric) => asked.includes(metric));
}
