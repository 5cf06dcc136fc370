import type { FastifyRequest } from 'fastify';
import { type OneTimeCode, peoplePaths, profileActions, type TeamPeopleList } from '../../contract/people';
import type { StaffPersonDetail, StaffTeamList } from '../../contract/staff-page';
import { findResource } from '../database/grants';
import { acceptedReply, askOwnRoute } from '../requests/inner-request';
import { type Fields, fieldsOf } from '../requests/input';

/**
 * The team for those of the staff to whom the owner has opened it. They ask what his own page asks, so the same rules hold;
 * theirs sends less, and the rest is filled in here.
 */

async function ask<Reply>(request: FastifyRequest, path: string, body?: object): Promise<Reply> {
  return acceptedReply<Reply>(await askOwnRoute(request, { path, body }));
}

const storeOf = ({ server: { shop }, staff }: FastifyRequest): string =>
  findResource(shop.db, staff?.resourceId ?? '')?.store_id ?? '';

/** The address of the person that the request names. */
const profileOf = (fields: Fields): string =>
  `${peoplePaths.profiles}/${encodeURIComponent(fields.text('operator_id', { pattern: /^[\w-]+$/ }))}`;

export async function teamList(request: FastifyRequest): Promise<StaffTeamList> {
  const sent = fieldsOf(request.body);
  const query = new URLSearchParams({ store_id: storeOf(request) });
  for (const name of ['search', 'job_key', 'status']) query.set(name, sent.optionalText(name) ?? '');
  const list = await ask<TeamPeopleList>(request, `${peoplePaths.profiles}?${query}`);
  // A till needs hours and a register, which are chosen on the owner's page.
  const { register: _, cashier: __, ...jobs } = list.job_details;
  return {
    can_create: list.can_create,
    create_jobs: Object.fromEntries(Object.entries(jobs).map(([job, { label }]) => [job, label])),
    job_options: list.job_options,
    items: list.items,
  };
}

export async function createPerson(request: FastifyRequest): Promise<object> {
  const { values } = fieldsOf(request.body);
  const { display_name: device_name } = values;
  await ask(request, peoplePaths.profiles, { device_name, ...values, store_id: storeOf(request) });
  return {};
}

export const readPerson = (request: FastifyRequest): Promise<StaffPersonDetail> =>
  ask(request, profileOf(fieldsOf(request.body)));

/** For what is sent as it stands to the same person's address there. */
export const changePerson =
  (action: string) =>
  async (request: FastifyRequest): Promise<object> => {
    const fields = fieldsOf(request.body);
    await ask(request, profileOf(fields) + action, fields.without(['operator_id']).values);
    return {};
  };

export async function resetCode(request: FastifyRequest): Promise<Pick<OneTimeCode, 'code'>> {
  const fields = fieldsOf(request.body);
  const { request_id } = fields.values;
  const { code } = await ask<OneTimeCode>(request, profileOf(fields) + profileActions.resetCode, { request_id });
  return { code };
}
