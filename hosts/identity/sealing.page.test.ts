/*
 * Checks what bodyForStoreComputer lets out to the store's computer, with fetch faked. `signers`
 * decides whose key signs the answers of the server and of the computer. Storage is emptied before
 * each test, so the trusted signer has to be learned from the server first.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { toBase64 } from '../../client/core/bytes';
import { type TestSigner, testSigner } from '../../client/core/offline/lease-under-test';
import { staffPaths } from '../../contract/staff-page';
import { bodyForStoreComputer } from './sealing';

const computer = 'http://192.168.0.20:3001';
let shop: TestSigner;
/** What signs the keys of whoever answers there; nobody does without one. */
let signers: Record<'server' | 'computer', TestSigner | undefined>;

beforeEach(async () => {
  localStorage.clear();
  shop = await testSigner();
  signers = { server: shop, computer: shop };
  const rsa = { name: 'RSA-OAEP', hash: 'SHA-256', modulusLength: 2048, publicExponent: new Uint8Array([1, 0, 1]) };
  const { publicKey } = await crypto.subtle.generateKey(rsa, true, ['encrypt', 'decrypt']);
  const spki = toBase64(await crypto.subtle.exportKey('spki', publicKey));
  vi.spyOn(window, 'fetch').mockImplementation(async (address) => {
    // The server is asked by a bare path, so an address without the computer's prefix is the
    // server's.
    const signer = String(address).startsWith(computer) ? signers.computer : signers.server;
    if (!signer) throw new TypeError('Failed to fetch');
    return Response.json(await signer.signRecord({ key_id: 'k', spki, expires_at: 0, ticket: 't' }));
  });
});
afterEach(() => vi.restoreAllMocks());

const typed = { account: '6001000001', password: 'asado-de-tira', code: 'ABCD1234' };
const activate = () => bodyForStoreComputer(computer, staffPaths.activate, typed);

test('passwords and codes cross the shop’s network sealed, from the second time on also without the internet', async () => {
  // Round one finds no stored signer, asks the server and keeps its public key. Round two checks
  // the computer's key against that one, so the dead server isn't missed.
  for (const server of [shop, undefined]) {
    signers = { server, computer: shop };
    const body = await activate();
    expect(body).toEqual({ account: typed.account, ticket: 't', envelope: expect.anything() });
    expect(JSON.stringify(body)).not.toMatch(/asado|ABCD/);
  }
});

test.each([
  ['is somebody else’s', async () => ({ server: shop, computer: await testSigner() })],
  ['has no key', async () => ({ server: shop, computer: undefined })],
  ['nobody can vouch for yet', async () => ({ server: undefined, computer: shop })],
])('no password goes to a computer that %s', async (_how, present) => {
  // The cases are functions because `shop` is assigned only in beforeEach, after the table has
  // been built.
  signers = await present();
  expect(await activate()).toBeNull();
});

test('a code that comes with the answer is asked for at the server alone', async () => {
  const question = { operator_id: 'p1' };
  // Refused for its path alone: operator_id is no secret, as the next expectation shows.
  expect(await bodyForStoreComputer(computer, staffPaths.teamResetCode, question)).toBeNull();
  // toBe demands the very same object: without secret fields nothing is sealed or copied.
  expect(await bodyForStoreComputer(computer, staffPaths.teamPerson, question)).toBe(question);
});
