/*
 * Registers the routes that start a crawl at once and that list, add, switch and remove planned
 * ones; on one listener it also runs the scheduler that carries the plans out. Each handler gets
 * its resource from requirePurchasing before it touches anything, and passes it on so that an id
 * in the path is looked up within that resource. The helpers at the end turn request fields into a
 * NewSchedule, or throw before anything is stored.
 */
import type { FastifyInstance } from 'fastify';
import { type CrawlerSchedule, type CrawlStarted, purchasePaths } from '../../../contract/purchase';
import type { Id } from '../../../contract/values';
import { invalidInput } from '../../requests/errors';
import { type Fields, fieldsOf } from '../../requests/input';
import type { Shop } from '../../shop';
import { requirePurchasing } from '../owner';
import { priceSource, startCrawl } from '../price-sources';
import { CrawlScheduler } from './scheduler';
import { addSchedule, type NewSchedule, removeSchedule, schedulesOf, toggleSchedule } from './schedules';

interface OfSchedule {
  Params: { id: Id };
}

/** Reading prices, at once and at set times. */
export function scheduleRoutes(app: FastifyInstance, shop: Shop): void {
  // One of the two listeners is enough.
  if (app.servedBy === 'server') {
    const scheduler = new CrawlScheduler(shop);
    // The scheduler's interval ends with the app; otherwise it would go on querying for a shop
    // that is closed.
    app.addHook('onClose', async () => scheduler.close());
  }

  app.post(purchasePaths.crawlerRuns, (request): CrawlStarted => {
    const { resourceId } = requirePurchasing(request);
    return { run_id: startCrawl(shop, resourceId, ...sourceOf(fieldsOf(request.body))) };
  });

  app.get(purchasePaths.crawlerSchedules, (request): CrawlerSchedule[] =>
    schedulesOf(shop.db, requirePurchasing(request).resourceId),
  );

  app.post(purchasePaths.crawlerSchedules, (request): CrawlerSchedule => {
    const { resourceId } = requirePurchasing(request);
    const schedule = readSchedule(fieldsOf(request.body));
    // Refused now, and not at night.
    priceSource(shop, resourceId, schedule.supplier, schedule.branch);
    return addSchedule(shop.db, resourceId, schedule, shop.now());
  });

  app.post<OfSchedule>(`${purchasePaths.crawlerSchedules}/:id/toggle`, (request): CrawlerSchedule => {
    const { resourceId } = requirePurchasing(request);
    // The switch may come without a body; it then counts as one without fields.
    const fields = fieldsOf(request.body ?? {});
    // Undefined means "the other state", which differs from an explicit false.
    const enabled = fields.has('enabled') ? fields.flag('enabled') : undefined;
    return toggleSchedule(shop.db, resourceId, request.params.id, { enabled, now: shop.now() });
  });

  app.delete<OfSchedule>(`${purchasePaths.crawlerSchedules}/:id`, (request, reply) => {
    removeSchedule(shop.db, requirePurchasing(request).resourceId, request.params.id);
    return reply.status(204).send();
  });
}

const sourceOf = (fields: Fields): [supplier: string, branch: string | null] => [
  fields.text('supplier', { max: 100 }),
  fields.optionalText('branch', { max: 100 }) ?? null,
];

function readSchedule(fields: Fields): NewSchedule {
  const [supplier, branch] = sourceOf(fields);
  const repeat_mode = fields.oneOf('repeat_mode', ['once', 'daily', 'weekly'] as const);
  // Days sent along with another mode are dropped, so they can't make two equal daily schedules
  // look different.
  const weekdays = repeat_mode === 'weekly' ? weekdaysIn(fields.values.weekdays) : [];
  return { supplier, branch, repeat_mode, weekdays, scheduledFor: instantIn(fields.text('scheduled_for')) };
}

function weekdaysIn(value: unknown): number[] {
  // Going through the fixed list gives sorted days without duplicates: [6, 2, 2] becomes [2, 6].
  // addSchedule compares the days as JSON text and relies on this order.
  const days = [0, 1, 2, 3, 4, 5, 6].filter((day) => Array.isArray(value) && value.includes(day));
  if (days.length === 0) throw invalidInput('请至少选择一天。', 'weekdays');
  return days;
}

/** Only with its offset does a time mean the same everywhere. */
function instantIn(text: string): number {
  // The pattern checks only the shape; a month 13 passes it and is then caught as NaN from
  // Date.parse.
  const at = /^\d{4}-\d\d-\d\dT\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d:\d\d)$/.test(text) ? Date.parse(text) : Number.NaN;
  if (Number.isNaN(at)) throw invalidInput('请选择正确的日期和时间。', 'scheduled_for');
  return at;
}
