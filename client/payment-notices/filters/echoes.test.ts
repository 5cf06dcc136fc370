/*
 * Tests both directions of the filters' talk with the store's computer. First comes what is
 * written into the query for channels and sources, then whether a reply confirms the filters that
 * were asked for. A refusal is a text to show, and the empty string means that the reply may be
 * used. The last test covers statuses that share a name and are offered as one choice, whose
 * joined codes have to be split again before they are sent.
 */
import { describe, expect, test } from 'vitest';
import { type AskedFilters, filtersRefusal, methodsRefusal, singleCodes, writeMethods } from './echoes';
import { statusChoices } from './offered';

/**
 * A base for the cases below, which name only the kinds they change.
 */
const none: AskedFilters = { direction: [], status: [], store: [], pos: [] };

// The third value decides whether credit_card is sent as funding_source too: without it, only
// method carries the cards. A bank account gets both even then.
test.each([
  [[], [], true, ''],
  [['transfer', 'qr'], [], true, 'channel=transfer,qr'],
  [[], ['credit_card', 'debit_card'], false, 'method=credit_card,debit_card'],
  [[], ['credit_card'], true, 'method=credit_card&funding_source=credit_card'],
  // Among the methods alone it would mean every transfer, whatever the computer says of itself.
  [[], ['bank_account'], false, 'method=bank_account&funding_source=bank_account'],
])('channels %j and sources %j, told apart: %s, ask for "%s"', (channels, sources, areTold, text) => {
  // All three start with an old value, so the first row also proves that what is no longer chosen
  // is removed from the query.
  const query = new URLSearchParams({ channel: 'old', method: 'old', funding_source: 'old' });
  writeMethods(query, { channels, sources }, areTold);
  const sent = [...query].map((pair) => pair.join('=')).sort();
  expect(sent).toEqual(text.split('&').filter(Boolean).sort());
});

describe('of channels and sources', () => {
  // A reply that knows everything and has nothing applied. Each case overrides single fields, and
  // undefined stands for a field that the reply doesn't have.
  const reply = {
    funding_source_version: 1,
    selected_funding_sources: [],
    collection_channel_version: 2,
    channel_multi_select: true,
    selected_channels: [],
  } as const;
  // Channels are compared as a set, so order and repetition don't count, whereas a repeated source
  // is refused. Without a funding_source_version, debit cards pass unconfirmed but bank accounts
  // are refused.
  test.each([
    ['nothing chosen', [], [], {}, ''],
    [
      'channels in another order, one of them twice',
      ['transfer', 'qr'],
      [],
      { selected_channels: ['qr', 'qr', 'transfer'] },
      '',
    ],
    ['one channel left out', ['transfer', 'qr'], [], { selected_channels: ['qr'] }, '收款方式筛选'],
    ['channels without a word about them', ['qr'], [], { selected_channels: undefined }, '收款方式筛选'],
    [
      'a channel that an older computer doesn’t know',
      ['point_tap'],
      [],
      { collection_channel_version: 1 },
      '这三种收款方式',
    ],
    ['sources as they were asked for', [], ['debit_card'], { selected_funding_sources: ['debit_card'] }, ''],
    ['a source twice', [], ['debit_card'], { selected_funding_sources: ['debit_card', 'debit_card'] }, '资金来源筛选'],
    ['sources of an older computer', [], ['debit_card'], { funding_source_version: undefined }, ''],
    [
      'bank accounts of an older computer',
      [],
      ['bank_account'],
      { funding_source_version: undefined },
      '银行账户资金来源',
    ],
  ])('%s', (_what, channels, sources, changes, refusal) => {
    const answer = methodsRefusal({ ...reply, ...changes }, { channels, sources });
    // An accepted reply must give exactly the empty string. It is compared separately because
    // stringContaining('') would match every refusal as well.
    expect(refusal ? answer : answer === '').toEqual(refusal ? expect.stringContaining(refusal) : true);
  });
});

describe('of the other filters', () => {
  const both = { ...none, direction: ['income', 'expense'] };
  // One value of each kind passes without an echo. From two of a kind on, the reply must name the
  // applied values of all four kinds: order is free, but a value too few, one too many or a
  // missing kind is refused.
  test.each([
    ['one of each kind needs no word about it', { ...none, status: ['approved'], store: ['1'] }, {}, ''],
    [
      'two directions, applied',
      both,
      { filter_multi_select: true, selected_filters: { ...both, direction: ['expense', 'income'] } },
      '',
    ],
    ['two directions, of which an older computer says nothing', both, {}, '不能同时按多项筛选'],
    [
      'two directions, one applied',
      both,
      { filter_multi_select: true, selected_filters: { ...both, direction: ['income'] } },
      '没有按所选条件筛选',
    ],
    [
      'something applied that nobody chose',
      both,
      { filter_multi_select: true, selected_filters: { ...both, pos: ['1'] } },
      '没有按所选条件筛选',
    ],
    [
      'a kind left out',
      both,
      { filter_multi_select: true, selected_filters: { direction: both.direction } },
      '没有按所选条件筛选',
    ],
  ])('%s', (_what, asked, reply, refusal) => {
    const answer = filtersRefusal(reply, asked);
    expect(refusal ? answer : answer === '').toEqual(refusal ? expect.stringContaining(refusal) : true);
  });
});

test('statuses of one name are one choice and stand where the first of them would; each code is asked for once', () => {
  const choices = statusChoices([
    { code: 'rejected', name: '未成功' },
    { code: 'in_process', name: '处理中' },
    { code: 'cancelled', name: '未成功' },
    { code: 'held', name: '冻结' },
    { code: 'approved', name: '成功' },
  ]);
  const codes = choices.map(({ code }) => code);
  // Both codes named 未成功 become "rejected,cancelled", in the order in which they came. The choices
  // themselves are sorted anew: approved came last and stands first.
  expect(codes).toEqual(['approved', 'in_process', 'held', 'rejected,cancelled']);
  // The joined choice is split, the second cancelled is dropped as a duplicate, and the empty code
  // disappears.
  expect(singleCodes(['rejected,cancelled', 'cancelled', ''])).toEqual(['rejected', 'cancelled']);
});
