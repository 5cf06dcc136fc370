/*
 * Pins down the words and the order of the filing rules. Numbers and names are tested in tables of
 * their own; whole filings start from one valid example, of which each case replaces a few fields.
 */
import { expect, test } from 'vitest';
import { type FilledFiling, filingProblem, nameProblem, numberProblem } from './filing-rules';

// `7790001a` has eight characters, yet it is told about the letter, as digits are checked before
// the length. `77900013` differs from the valid `77900012` only in its check digit.
test.each([
  ['', '请输入完整的8位号码'],
  ['7790001', '请输入完整的8位号码'],
  ['7790001a', '号码只能输入数字'],
  ['77900013', '请输入有效的8位商品条码'],
  // Of another kind of code
  ['7791234567898', '请输入完整的8位号码'],
  [' 77900012 ', ''],
  // From China, Germany, Japan and the United States
  ['69012341', ''],
  ['40170725', ''],
  ['49012347', ''],
  ['10012345', ''],
])('the number “%s” is told “%s”', (number, problem) => {
  expect(numberProblem(number)).toBe(problem);
});

// The full-width ３ is normalised to 3 and gets the same answer. In `Leche 牛奶 3` the first refused
// character decides, which is 牛 and not the digit.
test.each([
  ['Café con leche', ''],
  ['Piña & Ñandú «extra»', ''],
  ['  ', '请填写名称'],
  ['Leche 3', '名称不能包含数字'],
  // As Chinese keyboards write it
  ['Leche３', '名称不能包含数字'],
  ['Leche 牛奶 3', '名称不能使用中文'],
  ['Молоко', '名称只能使用英文字母和允许的符号'],
  ['¡…!', '名称至少要有一个英文字母'],
  ['a'.repeat(30), ''],
  ['a'.repeat(31), '名称最多30个字符'],
])('the name “%s” is told “%s”', (name, problem) => {
  expect(nameProblem(name)).toBe(problem);
});

const today = '2026-12-31';
const filing: FilledFiling = {
  barcode: '77900012',
  product_name: 'Chicle',
  color: 'blue',
  country: null,
  issue_tags: [],
  transaction_start_date: null,
  transaction_end_date: null,
  note: null,
};

// The first three cases break two fields at once, and the one checked earlier must be reported.
// `2026-02-30` has the right shape but is no day of the calendar.
test.each<[Partial<FilledFiling>, string, string]>([
  [{ barcode: '', product_name: '' }, 'barcode', '请输入完整的8位号码'],
  [{ product_name: '', color: '' }, 'product_name', '请填写名称'],
  [{ color: '', note: 'x'.repeat(51) }, 'color', '颜色只能选择粉色或蓝色'],
  [{ transaction_start_date: '31/12/2026' }, 'transaction_start_date', '开始时间格式无效'],
  [{ transaction_end_date: '2026-02-30' }, 'transaction_end_date', '结束时间格式无效'],
  [
    { transaction_start_date: '2026-12-02', transaction_end_date: '2026-12-01' },
    'transaction_start_date',
    '开始时间不能晚于结束时间',
  ],
  [{ transaction_start_date: '2027-01-01' }, 'transaction_start_date', '开始时间不能晚于今天'],
  [{ transaction_end_date: '2027-01-01' }, 'transaction_end_date', '结束时间不能晚于今天'],
  [{ note: '好'.repeat(51) }, 'note', '简短备注最多50字'],
])('of %o the field %s is told “%s”', (wrong, field, message) => {
  expect(filingProblem({ ...filing, ...wrong }, today)).toEqual({ field, message });
});

// The sweet takes two UTF-16 units, so this note has a `length` of 100 and passes only because
// characters are counted. Both dates are today, the last day allowed.
test('a filing up to today with a note of fifty characters has no problem', () => {
  const whole = { ...filing, transaction_start_date: today, transaction_end_date: today, note: '🍬'.repeat(50) };
  expect(filingProblem(whole, today)).toBeNull();
});
