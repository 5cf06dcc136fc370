import { createHash } from 'node:crypto';
import type { FastifyRequest } from 'fastify';
import { largestPdf } from '../../../contract/price-lists';
import { invalidInput } from '../../requests/errors';
import { Fields } from '../../requests/input';
import type { SentList } from './records';

/** Reads the form, and refuses what can't be a whole PDF. */
export async function sentList(request: FastifyRequest): Promise<SentList> {
  const texts: Record<string, unknown> = {};
  let file: { content: Buffer; name: string } | undefined;
  for await (const part of request.parts({ limits: { fileSize: largestPdf, files: 1, fields: 10 } })) {
    if (part.type === 'file') file = { content: await contentOf(part), name: part.filename };
    else texts[part.fieldname] = part.value;
  }
  const fields = new Fields(texts);
  const [valid_from, valid_to] = ['valid_from', 'valid_to'].map((name) => dayOf(fields, name));
  if (valid_from && valid_to && valid_from > valid_to)
    throw invalidInput('有效期的结束日期不能早于开始日期。', 'valid_to');
  if (!file?.content.length) throw invalidInput('请选择一份 PDF 价格表。', 'file');
  requirePdf(file.content);
  return {
    supplier: fields.oneOf('supplier', ['luvik']),
    template: fields.oneOf('template', ['luvik-v1'], '请选择供应商模板。'),
    region: fields.text('region', { max: 40, message: '请填写价格表的地区，最多 40 个字。' }).replace(/\s+/g, ' '),
    name:
      file.name
        .replace(/\.pdf$/i, '')
        .trim()
        .slice(0, 100) || 'PDF',
    valid_from: valid_from ?? null,
    valid_to: valid_to ?? null,
    sha256: createHash('sha256').update(file.content).digest('hex'),
    content: file.content,
  };
}

async function contentOf(part: { toBuffer(): Promise<Buffer> }): Promise<Buffer> {
  try {
    return await part.toBuffer();
  } catch (error) {
    if (error instanceof Error && 'statusCode' in error && error.statusCode === 413)
      throw invalidInput(`PDF 不能超过 ${largestPdf / 1024 / 1024} MB，请只留下价格表的页面。`, 'file');
    throw error;
  }
}

function dayOf(fields: Fields, name: string): string | undefined {
  const day = fields.optionalText(name, { pattern: /^\d{4}-\d\d-\d\d$/, message: '请检查有效期的日期。' });
  if (day && Number.isNaN(Date.parse(day))) throw invalidInput('请检查有效期的日期。', name);
  return day;
}

/** Both marks may have a little of something else around them. */
const room = 4096;

function requirePdf(file: Buffer): void {
  if (!file.subarray(0, 1024).includes('%PDF-'))
    throw invalidInput('这个文件不是 PDF，可能是照片或改了名字的文件。请选择供应商发来的 PDF 价格表。', 'file');
  // Read all the same, it would be a list without its last pages.
  if (!file.subarray(-room).includes('%%EOF'))
    throw invalidInput('这份 PDF 不完整，可能没有下载完。请重新下载后再导入。', 'file');
}
