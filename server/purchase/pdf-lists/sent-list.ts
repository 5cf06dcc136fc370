import { createHash } from 'node:crypto';
import type { FastifyRequest } from 'fastify';
import { largestPdf } from '../../../contract/price-lists';
import { invalidInput } from '../../requests/errors';
import { Fields } from '../../requests/input';
import type { SentList } from './records';

/** Reads the form, and refuses what can't be a whole PDF. */
export async function sentList(request: FastifyRequest): Promise<SentList> {
  const { fields, file } = await readForm(request);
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

interface Form {
  fields: Fields;
  file?: { content: Buffer; name: string };
}

async function readForm(request: FastifyRequest): Promise<Form> {
  const texts: Record<string, unknown> = {};
  const form: Form = { fields: new Fields(texts) };
  try {
    for await (const part of request.parts({ limits: { fileSize: largestPdf, files: 1, fields: 10 } })) {
      if (part.type === 'file') form.file = { content: await part.toBuffer(), name: part.filename };
      else texts[part.fieldname] = part.value;
    }
    return form;
  } catch (error) {
    // Where the limit falls between two pieces of the file, only the step to the next part says so.
    if (error instanceof Error && 'code' in error && error.code === 'FST_REQ_FILE_TOO_LARGE')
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
