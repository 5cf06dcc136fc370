import type { FastifyInstance, FastifyReply } from 'fastify';
import { teamPaths } from '../../contract/team';
import { invalidInput } from '../requests/errors';
import { askOwnRoute, passOn } from '../requests/inner-request';
import { fieldsOf } from '../requests/input';
import { managerOfResource } from './managers';

/** A phone keeps to one address for all that it asks of the team; the rights are checked where the question arrives. */
export function relayRoutes(app: FastifyInstance): void {
  app.post(teamPaths.relay, async (request, reply): Promise<FastifyReply> => {
    const fields = fieldsOf(request.body);
    managerOfResource(request, fields.text('resource_id'));
    const path = teamPathOf(fields.text('path', { max: 2000 }));
    const body = fields.has('data') ? fields.record('data').values : undefined;
    return passOn(reply, await askOwnRoute(request, { path, body }));
  });
}

const teamRoot = '/api/identity/';

/**
 * The address as it will be read in the end: only then do "..", a backslash or an encoded letter show where it leads. What is
 * still encoded after that could be read otherwise by whoever comes next.
 */
function teamPathOf(asked: string): string {
  const base = 'http://team';
  const address = asked.startsWith('/') && URL.canParse(asked, base) ? new URL(asked, base) : undefined;
  const { origin, pathname = '', search = '' } = address ?? {};
  if (origin !== base || !pathname.startsWith(teamRoot) || /%(2e|2f|5c|25|00)/i.test(pathname))
    throw invalidInput('只能转发人员管理的请求。', 'path');
  return pathname + search;
}
