/*
 * Sends the chosen PDF to the shop and opens the price list that comes of it. The bytes are read
 * before the request, and the new id is selected before the lists are loaded again, because that
 * load keeps a selection which it finds among them. If sending fails, the chosen file stays in its
 * field for another try.
 */
import { largestPdf, type PdfUploaded, priceListPaths } from '../../../contract/price-lists';
import { $ } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { setWorking } from '../../ui/working-button';
import { reloadAfter } from '../reload-after';
import { selectPdf } from './selected';

const noFile = '选择 PDF 价格表';

/** The field itself is unseen: its own words are in the browser's language. */
export function showFileName(): void {
  const [file] = $<HTMLInputElement>('#pdfFile')?.files ?? [];
  const name = $('#pdfFileName');
  if (!name) return;
  name.textContent = file?.name ?? noFile;
  name.classList.toggle('hint', !file);
}

/** The browser gives away a file only as it was when it was chosen. */
async function contentOf(file: File): Promise<File> {
  // Checked before the file is read, so that one too large never fills the memory.
  if (file.size > largestPdf) throw new Error('PDF 不能超过 20 MB，请只留下价格表的页面。');
  try {
    // A copy in memory: what is sent no longer depends on the file on the disk.
    return new File([await file.arrayBuffer()], file.name, { type: file.type });
  } catch (cause) {
    throw new Error(`“${file.name}”刚刚改过或移走了，请重新选择一次。`, { cause });
  }
}

async function send(form: HTMLFormElement, file: File): Promise<PdfUploaded> {
  const body = new FormData(form);
  // set replaces an entry of the same name, where append would add a second one.
  body.set('file', await contentOf(file));
  body.set('supplier', 'luvik');
  return services.api<PdfUploaded>(priceListPaths.pdfCatalogs, { method: 'POST', body });
}

export async function uploadPdf(form: HTMLFormElement): Promise<void> {
  const input = $<HTMLInputElement>('#pdfFile');
  const [file] = input?.files ?? [];
  const button = $<HTMLButtonElement>('#pdfUploadButton');
  // A disabled button also turns away a submit that comes while it is working.
  if (!file?.name || button?.disabled) return;
  setWorking(button, true);
  try {
    const { id, already_imported } = await send(form, file);
    selectPdf(id);
    if (input) input.value = '';
    // Emptying the field by code fires no change event, so the name is renewed by hand.
    showFileName();
    $('#pdfImport')?.removeAttribute('open');
    const news = already_imported ? '这份 PDF 已导入，已打开原有批次' : 'PDF 已上传，正在读取商品';
    await reloadAfter(news, () => services.loadPdfCatalogs());
  } catch (error) {
    showFailure(error);
  } finally {
    setWorking(button, false);
  }
}
