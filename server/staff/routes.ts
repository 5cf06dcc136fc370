/*
 * Registers the staff page's routes and sees to it that a part's routes answer only people who
 * have it open. Routes for signing in and out stand on their own. The others go through a wrapper
 * that finds the worker by her token, checks the part and leaves the caller on the request before
 * the handler runs. Labels and modules are then passed on to the shop's own routes as inner
 * requests, and their answers come back through the reply.
 */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { isLabelOperation, labelRequest } from '../../client/label-print/workbench-state/routes';
import { profileActions } from '../../contract/people';
import { modulePaths, noModuleAccess, staffModules, staffPaths } from '../../contract/staff-page';
import { SigningKey } from '../database/signing-key';
import { codesIn } from '../inquiry/frames';
import { invalidInput, notAllowed } from '../requests/errors';
import { askOwnRoute, passOn, type StaffCaller } from '../requests/inner-request';
import { fieldsOf } from '../requests/input';
import { requireStoreAccess, rightsOfRequest } from '../rights/store-access';
import { storeDay } from '../store/store-time';
import { enterByCode, enterByPassword } from './entry';
import { endSession, logIn, loginContext, resume } from './login';
import { callerFor } from './open-modules';
import { findProduct, searchProducts } from './products';
import { keyForSecrets } from './sealed-requests';
import { workerOf } from './sessions';
import { changePerson, createPerson, readPerson, resetCode, teamList } from './team';

/** All that the staff's own page asks. Each answer belongs to a part of it, which the owner opens to each person. */
export function staffRoutes(app: FastifyInstance): void {
  const { shop } = app;
  const signer = new SigningKey(shop.db, 'staff_signing_key');
  app.post(staffPaths.passwordKey, () => keyForSecrets(signer, shop.now()));
  app.post(staffPaths.activate, enterByCode);
  app.post(staffPaths.reset, enterByCode);
  app.post(staffPaths.signIn, enterByPassword);
  app.post(staffPaths.loginContext, loginContext);
  app.post(staffPaths.login, logIn);
  app.post(staffPaths.resume, resume);
  for (const ending of ['lock', 'switch', 'logout'])
    app.post(staffPaths.session + ending, (request) => {
      // workerOf throws without a live session, so nothing is ended for a stranger. Only lock
      // passes true; after the other two the device token no longer opens the login.
      endSession(request, workerOf(request), ending === 'lock');
      return {};
    });

  app.post(staffPaths.lookup, within('products', findProduct));
  app.post(staffPaths.search, within('products', searchProducts));
  app.post(
    staffPaths.decodeFrame,
    within('products', async (request) => {
      const image = fieldsOf(request.body).text('image', { max: Number.POSITIVE_INFINITY });
      // A frame may show several codes, but the first one counts. With none the answer is found:
      // false and an empty barcode, not an error.
      const [first] = await codesIn(rightsOfRequest(request).accountId, Buffer.from(image, 'base64'));
      return { found: first !== undefined, barcode: first?.barcode ?? '' };
    }),
  );
  app.post(staffPaths.labels, within('print_labels', askForLabels));
  app.post(staffPaths.app, readModule);

  app.post(staffPaths.teamList, within('team', teamList));
  app.post(staffPaths.teamCreate, within('team', createPerson));
  app.post(staffPaths.teamPerson, within('team', readPerson));
  app.post(staffPaths.teamSave, within('team', changePerson(profileActions.save)));
  app.post(staffPaths.teamPermissions, within('team', changePerson(profileActions.permissions)));
  app.post(staffPaths.teamStatus, within('team', changePerson(profileActions.status)));
  app.post(staffPaths.teamResetCode, within('team', resetCode));
}

type Answer = (request: FastifyRequest, reply: FastifyReply) => unknown;

/** Answers whoever has this part open. */
const within =
  (part: StaffCaller['module'], answer: Answer): Answer =>
  (request, reply) => {
    // Has to come before the handler, since inner requests and rights are asked on behalf of this
    // caller. A missing session throws 401 and a closed part 403, so the handler isn't reached in
    // either case.
    request.staff = callerFor(workerOf(request), part, request.server.servedBy);
    return answer(request, reply);
  };

async function askForLabels(request: FastifyRequest, reply: FastifyReply): Promise<FastifyReply> {
  requireStoreAccess(request, 'print_labels');
  const fields = fieldsOf(request.body);
  const operation = fields.text('operation');
  // Checked before labelRequest builds an address from the name, so an unknown operation ends here
  // with 400.
  if (!isLabelOperation(operation)) throw invalidInput('没有这项打印操作。', 'operation');
  return passOn(reply, await askOwnRoute(request, labelRequest(operation, fields.record('payload').values)));
}

/** Only the one address that a module reads, and nothing is written by it. */
function readModule(request: FastifyRequest, reply: FastifyReply): unknown {
  const { method, path } = fieldsOf(request.body).values;
  // Some modules have no path. Without the first test, a body that leaves out its path would match
  // such a module, undefined being equal to undefined.
  const module = staffModules.find((name) => modulePaths[name] !== undefined && modulePaths[name] === path);
  if (!module || method !== 'GET') throw notAllowed(noModuleAccess);
  const address = `${path}${module === 'sales_management' ? salesOfToday(request.server.shop.now()) : ''}`;
  // The part is known only once the path is matched, so the wrapper is built per request and
  // called at once.
  return within(module, async () => passOn(reply, await askOwnRoute(request, { path: address })))(request, reply);
}

/** Her page has no dates to choose. */
const salesOfToday = (now: number): string => `?start_date=${storeDay(now)}&end_date=${storeDay(now)}&page_size=100`;
