/*
 * Runs teamPeopleApi against a scripted server, both directly and through the relay a phone uses.
 * Each test queues its replies first, then looks at what was sent and at how the reply was turned
 * into a value or an error.
 */
import { beforeEach, expect, test } from 'vitest';
import { teamPaths } from '../../../contract/team';
import { accessSession, json, openScriptedPage, type ScriptedServer } from '../../core/requests-under-test';
import { provide } from '../../core/services';
import { pretendHost } from '../../ui/page-under-test';
import { teamPeopleApi } from './request';

const path = '/api/identity/profiles';
let server: ScriptedServer;

function openPage(isOwner: boolean): void {
  server = openScriptedPage({ databaseAccessSession: accessSession() });
  provide({ selectedDatabaseResource: () => ({ id: '7', is_owner: isOwner }) as never });
}

beforeEach(() => {
  pretendHost();
  openPage(true);
  // Vitest runs the returned function after each test, so the phone's bridge doesn't leak into the
  // next one.
  return () => {
    delete window.VarnoAndroid;
  };
});

test.each([
  ['its owner', true, null],
  ['whom the owner let in', false, 'token-1'],
])('the store is asked directly by %s', async (_who, isOwner, token) => {
  openPage(isOwner);
  // The 204 has no body to parse, and its status is the only one with which a null answer is let
  // through.
  server.answer(path, json({ id: 'p1' }), new Response(null, { status: 204 }));
  await expect(teamPeopleApi(path, { store_id: 's1' })).resolves.toEqual({ id: 'p1' });
  await expect(teamPeopleApi(path)).resolves.toBeNull();
  const [write, read] = server.to(path);
  expect([write?.method, write?.body, read?.method]).toEqual(['POST', '{"store_id":"s1"}', 'GET']);
  expect(write?.headers.get('X-CSRF-Token')).toBe('first');
  // An owner sends no access header, hence null; others send the token only if the session's
  // resource_id equals the selected '7'.
  expect(write?.headers.get('X-Lumatra-Database-Access')).toBe(token);
});

test('a phone has its question passed on, and takes no other page for the answer', async () => {
  pretendHost('VarnoAndroid/1.0');
  window.VarnoAndroid = { searchProductBackupProductsPage: () => '' } as never;
  const otherPage = new Response('<title>WiFi gratis</title>', { headers: { 'Content-Type': 'text/html' } });
  server.answer(teamPaths.relay, json({ id: 'p1' }), otherPage);
  await expect(teamPeopleApi(path)).resolves.toEqual({ id: 'p1' });
  // Without a body the relay still gets a POST, and data null marks the question as a read.
  expect(JSON.parse(server.to(teamPaths.relay)[0]?.body ?? '')).toEqual({ resource_id: '7', path, data: null });
  await expect(teamPeopleApi(path, { store_id: 's1' })).rejects.toThrow('没有收到完整的答复');
});

test('a refusal says which field it means; half an answer is none', async () => {
  // The cut-off JSON comes with status 200: parsing fails, the answer becomes null and is rejected
  // as incomplete.
  server.answer(
    path,
    json({ detail: '身份证号必须是8位数字', field: 'identity_document' }, 422),
    new Response('{"id":', { status: 200 }),
  );
  await expect(teamPeopleApi(path, {})).rejects.toMatchObject({
    status: 422,
    field: 'identity_document',
    message: '身份证号必须是8位数字',
  });
  await expect(teamPeopleApi(path, {})).rejects.toThrow('没有收到完整的答复');
});
