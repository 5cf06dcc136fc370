/*
 * Tables of messages pin down how the three functions read a text, among them texts that match
 * several patterns, where the order of the checks decides.
 */
import { expect, test } from 'vitest';
import { classifyOutcome, shortSuccess, weightOf } from './words';

// "已保存，但上传失败" is an error because the caveat is tested before the general failure words, which
// would make it a warning.
test.each([
  ['商品已保存', '', 'success'],
  ['保存失败：网络超时', '', 'error'],
  ['已保存在手机，等待同步', '', 'pending'],
  ['手机里还有 3 份草稿', '', 'pending'],
  ['没有收到答复，不知道是否已保存。请核对后再试。', '', 'pending'],
  ['已保存，但上传失败', '', 'error'],
  ['请先选择分类', '', 'warning'],
  ['没有修改价格的权限', '', 'warning'],
  ['上次没有保存成功：条码已存在', '', 'error'],
  ['上次未保存成功：条码已存在', '', 'error'],
  ['正在加载', '', null],
  ['正在加载', 'success', 'success'],
  ['商品已保存', 'error', 'error'],
  ['已提交', 'warning', 'pending'],
  [' \n ', 'error', null],
])('%j with the hint %j is %s', (text, hint, kind) => {
  expect(classifyOutcome(text, hint)).toBe(kind);
});

test.each([
  ['保存成功，共 12 件', '保存成功'],
  ['分类已保存。请继续', '分类已保存'],
  ['已保存共12件', '已保存'],
  ['已保存并打印', '已保存并打印'],
])('shortens %s to %s', (text, short) => {
  expect(shortSuccess(text)).toBe(short);
});

// "没有" after "已保存" doesn't make the work unsaved: the negation has to come first, at most four
// characters before "保存".
test.each([
  ['商品还没确认保存成功。你填的内容还在。', 'error', 'unsaved'],
  ['还不能保存：请填写规格', 'error', 'unsaved'],
  ['批量改价保存未完成：连接请求失败', 'error', 'unsaved'],
  ['商品已保存，但列表没有刷新', 'error', 'error'],
  ['已保存，但价签没有打印，请到打印里补打', 'error', 'error'],
  ['已保存：YERBA', 'success', 'saved'],
  ['已切换为外网远程', 'success', 'news'],
  ['零售价低于成本价，请核对', 'warning', 'news'],
])('%s (%s) weighs as %s', (text, kind, weight) => {
  expect(weightOf(text, kind)).toBe(weight);
});
