import { expect, test } from 'vitest';
import { classifyOutcome, shortSuccess } from './words';

test.each([
  ['商品已保存', '', 'success'],
  ['保存失败：网络超时', '', 'error'],
  ['已保存在手机，等待同步', '', 'pending'],
  ['手机里还有 3 份草稿', '', 'pending'],
  ['已保存，但上传失败', '', 'error'],
  ['请先选择分类', '', 'warning'],
  ['没有修改价格的权限', '', 'warning'],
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
