/*
 * Checks what the owner's actions on a device's access send, and what the page does when the
 * answer is lost, refused or late. The central rule is the operation's id: an action whose outcome
 * is unknown is repeated under the same id, while one that was refused starts again under a new
 * one. An AccessPage draws the cards and records requests in sent, questions in asked and messages
 * in said. The later tests follow the ticks and the staff role on a card through redrawing,
 * changes from elsewhere and another sign-in.
 */
import { describe, expect, test } from 'vitest';
import { ApiError } from '../../../core/requests/error';
import { signIn } from '../../../core/requests-under-test';
import { services } from '../../../core/services';
import { element } from '../../../ui/page-under-test';
import { AccessPage, grantRecord, ownerAccess, type SentRequest, settled } from './access-under-test';

/**
 * Looked up at each use, not kept in a variable, because a new drawing may put other elements in
 * the place of the old.
 */
const card = () => element<HTMLDetailsElement>('[data-device-grant-edit="g1"]');
const button = (mark: string) => element<HTMLButtonElement>(`[data-database-grant-${mark}="g1"]`);
const tick = (name: string) => element<HTMLInputElement>(`[data-device-choice="${name}"]`, card());

async function press(mark: string): Promise<void> {
  button(mark).click();
  await settled();
}

/**
 * One reply serves both kinds of change: the grant answers a change of state, and deleted with the
 * two ids answers a deletion. The operation's id is returned as sent unless the changes replace
 * it.
 */
const echo = ({ body }: SentRequest, changes = {}) => ({
  operation_id: body.operation_id,
  grant: { id: 'g1', resource_id: '7', status: body.enabled ? 'active' : 'suspended' },
  deleted: true,
  grant_id: 'g1',
  resource_id: '7',
  ...changes,
});

const refused = (status: number) => () => {
  throw new ApiError(status, { message: '没有成功' });
};
/**
 * A TypeError is what fetch rejects with when no answer arrives, in contrast to the ApiError of a
 * server that did answer.
 */
const lineBroke = () => {
  throw new TypeError('Failed to fetch');
};

describe.each(['state', 'delete'])('a change of the kind "%s"', (mark) => {
  // The last column says whether the outcome stays open. A broken line, a 500 or the confirmation
  // of another operation leaves it unknown whether the change was made; a 409 settles that it was
  // not.
  test.each<[string, (request: SentRequest) => unknown, boolean]>([
    ['the line broke', lineBroke, true],
    ['the server failed', refused(500), true],
    ['another operation was confirmed', (request) => echo(request, { operation_id: 'other' }), true],
    ['it was refused', refused(409), false],
  ])('after %s', async (_, answer, isRepeated) => {
    const page = new AccessPage();
    page.answer = answer;
    await press(mark);
    expect(page.said).toHaveLength(1);
    expect(button('save').disabled).toBe(isRepeated);
    page.draw();
    // While the outcome is open the other controls of the card stay locked, and a new drawing must
    // not unlock them.
    expect([button('save').disabled, tick('lan_read').disabled]).toEqual([isRepeated, isRepeated]);

    page.answer = echo;
    await press(mark);
    const [first, second] = page.sent;
    expect(second?.body.operation_id === first?.body.operation_id).toBe(isRepeated);
    // A repetition isn't put to the owner again, so one question covers both requests. After a
    // refusal the second press is a new action and asks again.
    expect(page.asked).toHaveLength(isRepeated ? 1 : 2);
    expect(page.said[1]).toMatch(/^已/);
  });

  test('is sent once, however often it is pressed, and its end is not told on another sign-in', async () => {
    const page = new AccessPage();
    let finish = () => {};
    // The answer is held back until finish is called, which gives the second press and the new
    // sign-in time to happen while the request is under way.
    page.answer = (request) => new Promise((resolve) => (finish = () => resolve(echo(request))));
    await press(mark);
    await press(mark);
    expect(page.sent).toHaveLength(1);
    signIn('second');
    finish();
    await settled();
    expect(page.said).toEqual([]);
    expect(services.loadDatabaseAccess).not.toHaveBeenCalled();
  });
});

test('switching a device on asks nothing', async () => {
  const page = new AccessPage(ownerAccess({ grants: [grantRecord({ status: 'suspended' })] }));
  page.answer = echo;
  await press('state');
  expect([page.asked, page.sent[0]?.body.enabled]).toEqual([[], true]);
});

test('a grant that changed while the owner was asked is not deleted', async () => {
  const page = new AccessPage();
  // The grant gets another version while the question is open, so the owner's yes was given to
  // something that no longer stands.
  page.confirm = () => {
    page.access.grants = [grantRecord({ grant_version: 2 })];
    page.draw();
    return true;
  };
  await press('delete');
  expect([page.sent, page.said]).toEqual([[], ['此授权刚刚有变化，没有删除。请核对后再操作。']]);
  expect(button('delete').disabled).toBe(false);
});

describe('the ticks of a card', () => {
  test('outlive a new drawing, but not another sign-in', async () => {
    const page = new AccessPage();
    card().open = true;
    // Ticking remote_write brings remote_read with it, as the next line shows.
    tick('remote_write').click();
    expect(tick('remote_read').checked).toBe(true);
    // A details element reports its opening in a later task, not at once. Drawing without this
    // wait could come before the page knows that the card is open.
    await new Promise((resolve) => requestAnimationFrame(resolve));
    page.draw();
    expect([card().open, tick('remote_write').checked]).toEqual([true, true]);

    signIn('second');
    page.draw();
    expect([card().open, tick('remote_write').checked]).toEqual([false, false]);
  });

  test('that nobody touched follow what somebody else chose meanwhile', async () => {
    const page = new AccessPage();
    page.answer = refused(409);
    // The newer grant is put in place without drawing it, so the card can show it only as a result
    // of the refused press.
    page.access.grants = [grantRecord({ grant_version: 2, network_permissions: { lan: [], remote: [] } })];
    await press('state');
    expect(tick('lan_read').checked).toBe(false);
  });

  test('are saved as the rights of the device, unless its account has no remote service', async () => {
    const page = new AccessPage();
    tick('lan_read').click();
    tick('remote_write').click();
    await press('save');
    expect(page.sent).toMatchObject([
      {
        path: '/api/database-access/grants/g1',
        method: 'PUT',
        body: { edit_permissions_only: true, lan_read: false, remote_read: true, remote_write: true },
      },
    ]);

    page.access.grants = [grantRecord({ developer_remote_allowed: false })];
    page.draw();
    tick('remote_read').click();
    await press('save');
    // The count is still 1 from the save above: the second save was stopped before anything was
    // sent.
    expect([page.sent.length, page.said.at(-1)]).toEqual([1, '此账号还没有开通远程服务，请先取消勾选外网远程。']);
  });
});

test('what an account is in the shop is sent by the card on which it was chosen, and by no other', async () => {
  const page = new AccessPage();
  const role = () => element<HTMLSelectElement>('[name="staff_role"]', card());
  tick('lan_reports').click();
  // Chosen on the card of her other device meanwhile.
  page.access.grants = [grantRecord({ staff_role: 'employee' })];
  page.draw();
  expect([role().value, tick('lan_reports').checked]).toEqual(['employee', true]);
  page.answer = refused(500);
  await press('save');
  // The tick was made on this card but the role was not, so the role is left out. Sending the old
  // one could undo what was chosen on the other card.
  expect(page.sent.at(-1)?.body).not.toHaveProperty('staff_role');

  role().value = 'manager';
  // A value set by script fires no change event, and it is through this event that the card learns
  // of the choice.
  role().dispatchEvent(new Event('change', { bubbles: true }));
  page.draw();
  await press('save');
  expect(page.sent.at(-1)?.body).toMatchObject({ staff_role: 'manager', lan_reports: true });
});

test('a device that asks for access gets the rights that the owner ticks, and at least one', async () => {
  const page = new AccessPage(ownerAccess({ grants: [grantRecord({ status: 'pending_owner_review' })] }));
  const ask = (name: string) =>
    element<HTMLInputElement>(`[data-database-grant-request] [data-device-choice="${name}"]`);
  // The request comes with lan_read ticked, so this click takes away the last tick and the
  // approval has nothing to grant.
  ask('lan_read').click();
  await press('approve');
  expect([page.sent, page.said]).toEqual([[], ['请至少勾选一项权限，再批准。']]);
  ask('lan_reports').click();
  await press('approve');
  expect(page.sent[0]?.body).toMatchObject({ approve: true, duration_hours: null, lan_reports: true, lan_read: false });
});
