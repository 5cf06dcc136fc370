/*
 * Registers the calendar's HTTP routes: holidays, tasks, credentials and ticked-off occurrences.
 * Handlers check the path, query or body through fieldsOf and the read functions, then pass the
 * result to functions that work on an AccountCalendar. That calendar is built anew per request
 * from the caller's account id, so a request can't name another account. Listing tasks has a
 * second path: when request.staff is set, the owner's tasks are returned with their notes blanked.
 */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import {
  type CalendarCompletion,
  type CalendarCredential,
  type CalendarTask,
  calendarPaths,
  type YearHolidays,
} from '../../contract/calendar';
import type { Id } from '../../contract/values';
import { callerOf } from '../core/sign-ins';
import { findResource } from '../database/grants';
import { fieldsOf } from '../requests/input';
import type { Shop } from '../shop';
import { addCredential, changeCredential, credentialsOf, readCredential } from './credentials';
import { readDay } from './days';
import { yearHolidays } from './holidays';
import { AccountCalendar } from './items';
import { addTask, changeTask, readTask, tasksOf } from './tasks';

/**
 * A compile-time claim only: Fastify isn't given a schema here, so the id is whatever text stood
 * in the path.
 */
type OfItem = { Params: { id: Id } };

/** When the shops are shut, and what each account doesn't want to forget. */
export function calendarRoutes(app: FastifyInstance, shop: Shop): void {
  const { db } = shop;
  const calendarOf = (request: FastifyRequest): AccountCalendar => new AccountCalendar(db, callerOf(request).accountId);

  // No slash is put before the parameter, unlike in the `/:id` routes below, so the path constant
  // has to bring its own.
  app.get(
    `${calendarPaths.holidays}:year`,
    (request): YearHolidays => yearHolidays(fieldsOf(request.params).whole('year', { min: 1, max: 9999 })),
  );

  app.get(calendarPaths.tasks, (request): { items: CalendarTask[] } => ({
    items: request.staff ? tasksForStaff(shop, request.staff) : tasksOf(calendarOf(request)),
  }));

  app.post(calendarPaths.tasks, (request, reply): CalendarTask => {
    // Adding a credential, further down, leaves Fastify's default status of 200 instead.
    reply.status(201);
    return addTask(calendarOf(request), readTask(fieldsOf(request.body)), shop.now());
  });

  // The reply has no body, though changeTask may have moved start_date: a client that shows that
  // date has to read the list again.
  app.put<OfItem>(`${calendarPaths.tasks}/:id`, (request, reply): FastifyReply => {
    changeTask(calendarOf(request), request.params.id, readTask(fieldsOf(request.body)), shop.now());
    return reply.status(204).send();
  });

  app.get(calendarPaths.credentials, (request): { items: CalendarCredential[] } => ({
    items: credentialsOf(calendarOf(request), fieldsOf(request.query).keptText('q', 100), shop.now()),
  }));

  app.post(
    calendarPaths.credentials,
    (request): CalendarCredential =>
      addCredential(calendarOf(request), readCredential(fieldsOf(request.body)), shop.now()),
  );

  app.put<OfItem>(
    `${calendarPaths.credentials}/:id`,
    (request): CalendarCredential =>
      changeCredential(calendarOf(request), request.params.id, readCredential(fieldsOf(request.body)), shop.now()),
  );

  // `as const` keeps each kind a literal type instead of a plain string. The kind comes from the
  // route, not from the client.
  for (const [path, kind] of [
    [calendarPaths.tasks, 'task'],
    [calendarPaths.credentials, 'credential'],
  ] as const)
    app.delete<OfItem>(`${path}/:id`, (request, reply): FastifyReply => {
      calendarOf(request).delete(kind, request.params.id);
      return reply.status(204).send();
    });

  app.get(calendarPaths.completions, (request): { items: CalendarCompletion[] } => ({
    items: calendarOf(request).completions(),
  }));

  app.post(calendarPaths.completions, (request, reply): FastifyReply => {
    const fields = fieldsOf(request.body);
    // One route serves both kinds of item and both directions: completed = false is a valid mark
    // as well.
    calendarOf(request).mark({
      item_kind: fields.oneOf('item_kind', ['task', 'credential']),
      item_id: fields.text('item_id'),
      occurrence_date: readDay(fields, 'occurrence_date'),
      completed: fields.flag('completed'),
    });
    return reply.status(204).send();
  });
}

/** What the owner has to do, for those to whom he has opened it: his notes may name accounts and passwords. */
function tasksForStaff({ db }: Shop, { module, resourceId }: NonNullable<FastifyRequest['staff']>): CalendarTask[] {
  // Gives false for another module and nothing for an unknown resource or one without an owner.
  // Each of these ends in an empty list, not in an error.
  const owner = module === 'calendar' && findResource(db, resourceId)?.owner_id;
  return owner ? tasksOf(new AccountCalendar(db, owner)).map((task) => ({ ...task, notes: '' })) : [];
}
