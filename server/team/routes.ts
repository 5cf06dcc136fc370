/*
 * Connects the team's addresses to the functions that do the work. A handler first finds out who
 * is asking and for which shop, then passes that manager and the fields of the request on, and
 * sends back the result or an empty 204. Refusals are thrown along the way, so a handler has no
 * branch for them. The shop can be named in three ways: by its store, by its resource, or through
 * the person in the address.
 */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import {
  type CreationCheck,
  type OneTimeCode,
  type PaymentTerminal,
  type PersonProfileRecord,
  type ProfileExport,
  peoplePaths,
  profileActions,
  type ReplacementCheck,
  type StaffWorkspaceReply,
  type TeamPeopleList,
  type TeamPersonRecord,
} from '../../contract/people';
import type { Id } from '../../contract/values';
import { findResource } from '../database/grants';
import { notFound } from '../requests/errors';
import { fieldsOf } from '../requests/input';
import type { Shop } from '../shop';
import { savePermissions, saveProfile, saveStatus } from './changes';
import { issueCode } from './codes';
import { checkCreation, createPerson, enableTeam } from './creation';
import { peopleList, workspace } from './list';
import { managerOf, managerOfResource, managerOfStore, requireOwner, type TeamManager } from './managers';
import { changeTerminal } from './payment-terminals';
import { requirePerson } from './people';
import { exportProfile, profileRecord, replacementCheck } from './profile';
import { createRegister } from './registers';
import { relayRoutes } from './relay';

/**
 * The relay gets only the app, because it passes requests on to the app's own routes and doesn't
 * touch the shop's data itself.
 */
export function teamRoutes(app: FastifyInstance, shop: Shop): void {
  storeRoutes(app, shop);
  peopleRoutes(app, shop);
  profileRoutes(app, shop);
  relayRoutes(app);
}

const none = (reply: FastifyReply): FastifyReply => reply.status(204).send();

function storeRoutes(app: FastifyInstance, shop: Shop): void {
  app.get<{ Params: { store: Id } }>(
    `${peoplePaths.stores}:store`,
    (request): TeamPeopleList => peopleList(shop, managerOfStore(request, request.params.store)),
  );

  app.get<{ Params: { resource: Id } }>(
    `${peoplePaths.workspaces}:resource`,
    (request): StaffWorkspaceReply => workspace(shop, managerOfResource(request, request.params.resource)),
  );

  // A database has its store from the beginning; whoever asks for one gets it, however often.
  app.post(peoplePaths.createStore, (request): { store_id: Id } => {
    // Named by resource_id, because the store_id is what the caller gets from the answer.
    const manager = managerOfResource(request, fieldsOf(request.body).text('resource_id'));
    // The result isn't used, so a refusal has to come as an exception, before the store is given
    // out.
    requireOwner(manager);
    return { store_id: manager.resource.store_id };
  });

  app.post(peoplePaths.enable, (request, reply) => {
    const manager = managerOfStore(request, fieldsOf(request.body).text('store_id'));
    requireOwner(manager);
    // Immediate takes the write lock at the start, so nothing that enableTeam reads can be changed
    // by another connection before it writes.
    shop.db.transaction(() => enableTeam(shop.db, manager.resource.id, shop.now())).immediate();
    return none(reply);
  });
}

/** Of the store that the body or the query names. */
const managerAsked = (request: FastifyRequest): TeamManager =>
  managerOfStore(request, fieldsOf(request.method === 'GET' ? request.query : request.body).text('store_id'));

function peopleRoutes(app: FastifyInstance, shop: Shop): void {
  const { db } = shop;

  app.get(peoplePaths.profiles, (request): TeamPeopleList => {
    const query = fieldsOf(request.query);
    // A filter that wasn't sent becomes an empty text, so the list gets all three filters in any
    // case.
    const filter = (name: string): string => query.optionalText(name) ?? '';
    return peopleList(shop, managerAsked(request), {
      search: filter('search'),
      job_key: filter('job_key'),
      status: filter('status'),
    });
  });

  // The manager is looked up while the arguments are built, so a refusal there comes before
  // createPerson does anything.
  app.post(
    peoplePaths.profiles,
    (request): TeamPersonRecord => createPerson(db, managerAsked(request), fieldsOf(request.body), shop.now()),
  );

  app.post(
    peoplePaths.check,
    (request): CreationCheck => checkCreation(db, managerAsked(request), fieldsOf(request.body)),
  );

  app.post(peoplePaths.registers, (request, reply) => {
    createRegister(db, managerAsked(request), fieldsOf(request.body), shop.now());
    return none(reply);
  });
}

/**
 * Tells Fastify's types that the address holds an id, so request.params.id needs no cast.
 */
interface OnePerson {
  Params: { id: Id };
}

function profileRoutes(app: FastifyInstance, shop: Shop): void {
  const { db } = shop;
  const address = `${peoplePaths.profiles}/:id`;
  // The shop comes from the person's own row, not from anything in the body, so the caller is
  // measured against the shop that this person belongs to. The person read here is good for
  // answers. Functions that change something get only the id, and changeTerminal, for one, reads
  // the person again inside its transaction.
  const asked = (request: FastifyRequest<OnePerson>) => {
    const person = requirePerson(db, request.params.id);
    const resource = findResource(db, person.resource_id);
    if (!resource) throw notFound('没有找到该商店。');
    return { person, id: person.id, manager: managerOf(request, resource), fields: fieldsOf(request.body) };
  };

  app.get<OnePerson>(address, (request): PersonProfileRecord => {
    const { manager, person } = asked(request);
    return profileRecord(db, manager, person, shop.now());
  });

  app.post<OnePerson>(address + profileActions.save, (request): PersonProfileRecord => {
    const { manager, id, fields } = asked(request);
    // One time for both steps, so the save and the record can't fall on two sides of a deadline or
    // of midnight.
    const now = shop.now();
    // The save runs first, as an argument, and the record is built from the person it returns. The
    // form thus gets the new revision for its next save.
    return profileRecord(db, manager, saveProfile(db, manager, id, fields, now), now);
  });

  // Answers with nothing, unlike the save of the profile: a caller who needs the new state has to
  // read the profile again.
  app.post<OnePerson>(address + profileActions.permissions, (request, reply) => {
    const { manager, id, fields } = asked(request);
    savePermissions(db, manager, id, fields);
    return none(reply);
  });

  app.post<OnePerson>(address + profileActions.status, (request, reply) => {
    const { manager, id, fields } = asked(request);
    saveStatus(db, manager, id, fields);
    return none(reply);
  });

  // Activation and reset use the same function and differ only in the purpose passed to it.
  app.post<OnePerson>(address + profileActions.activationCode, (request): OneTimeCode => {
    const { manager, id, fields } = asked(request);
    return issueCode(db, manager, id, { purpose: 'activation', fields }, shop.now());
  });

  app.post<OnePerson>(address + profileActions.resetCode, (request): OneTimeCode => {
    const { manager, id, fields } = asked(request);
    return issueCode(db, manager, id, { purpose: 'reset', fields }, shop.now());
  });

  // Changes nothing, but is a POST because the wanted fields are listed in the body.
  app.post<OnePerson>(address + profileActions.export, (request): ProfileExport => {
    const { manager, person, fields } = asked(request);
    return exportProfile(manager, person, fields);
  });

  // Only the person is needed, but asked also runs managerOf, so the caller's place in the shop is
  // looked up here as on the other profile routes.
  app.post<OnePerson>(
    address + profileActions.replacementCheck,
    (request): ReplacementCheck => replacementCheck(shop, asked(request).person),
  );

  // Wrapped under the name that the reader also has in a person's record.
  app.post<OnePerson>(address + profileActions.paymentTerminal, (request): { payment_terminal: PaymentTerminal } => {
    const { manager, id, fields } = asked(request);
    return { payment_terminal: changeTerminal(db, manager, id, fields) };
  });
}
