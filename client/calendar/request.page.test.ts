import { beforeEach, expect, test, vi } from 'vitest';
import { json, offline, refusal, ScriptedServer, signIn } from '../core/requests-under-test';
import { provide, services } from '../core/services';
import { calendarRequest, sending } from './request';

const server = new ScriptedServer();
const path = '/api/calendar/tasks';

beforeEach(() => {
  vi.stubGlobal('fetch', server.fetch);
  provide({ openSignInPage: vi.fn() });
  signIn('a%20b');
});

test('what changes something shows whose page it comes from', async () => {
  server.answer(path, json({ items: [] }), json({}, 201), new Response(null, { status: 204 }));
  await calendarRequest(path);
  await calendarRequest(path, sending('POST', { title: '电费' }));
  expect(await calendarRequest(path, { method: 'delete' })).toBeUndefined();
  const sent = server.to(path).map(({ method, headers, body }) => [method, headers.get('X-CSRF-Token'), body]);
  expect(sent).toEqual([
    ['GET', null, ''],
    ['POST', 'a b', '{"title":"电费"}'],
    ['DELETE', 'a b', ''],
  ]);
});

test('whoever is signed out goes to the sign-in page', async () => {
  server.answer(path, refusal(401));
  await expect(calendarRequest(path)).rejects.toThrow('登录已失效');
  expect(services.openSignInPage).toHaveBeenCalledOnce();
});

test.each([
  ['the reason', refusal(422, '', '请填写日期。'), '请填写日期。'],
  ['the status', new Response('<html>', { status: 502 }), '502'],
  ['a lost line', offline(), '连接请求失败'],
  ['that somebody else has answered', new Response('<!doctype html>'), '无法读取'],
])('a failure says %s', async (_title, reply, text) => {
  server.answer(path, reply);
  await expect(calendarRequest(path)).rejects.toThrow(text);
  expect(services.openSignInPage).not.toHaveBeenCalled();
});
