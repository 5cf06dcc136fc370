import type { LabelPaper } from '../../../contract/label-print';
import { type DotPicture, partsOf } from '../drawing/dot-picture';

export interface PrintedPicture {
  png: DotPicture;
  copies: number;
}

/** Sizes of a PDF are in points, with enough decimals for a tenth of a dot. */
const points = (inches: number): string => (inches * 72).toFixed(4);
const pointsOfMm = (mm: number): string => points(mm / 25.4);

/** The pictures as pages of exactly the paper's size, each dot as large as one of the printer's. */
export function paperAsPdf(paper: LabelPaper, pictures: readonly PrintedPicture[]): Buffer {
  const file = new PdfFile();
  const pages = file.reserve();
  const kids: number[] = [];
  const size = `[0 0 ${pointsOfMm(paper.width_mm)} ${pointsOfMm(paper.height_mm)}]`;
  for (const { png, copies } of pictures) {
    const { width, height, rows } = partsOf(png);
    const image = file.add(
      `/Type /XObject /Subtype /Image /Width ${width} /Height ${height} /ColorSpace /DeviceGray /BitsPerComponent 1 ` +
        `/Filter /FlateDecode /DecodeParms << /Predictor 15 /Colors 1 /BitsPerComponent 1 /Columns ${width} >>`,
      rows,
    );
    const content = file.add('', Buffer.from(`q ${placement(paper, width, height)} cm /Dots Do Q`));
    for (let copy = 0; copy < copies; copy += 1) {
      const resources = `<< /XObject << /Dots ${image} 0 R >> >>`;
      kids.push(
        file.add(`/Type /Page /Parent ${pages} 0 R /MediaBox ${size} /Resources ${resources} /Contents ${content} 0 R`),
      );
    }
  }
  file.fill(pages, `/Type /Pages /Count ${kids.length} /Kids [${kids.map((kid) => `${kid} 0 R`).join(' ')}]`);
  return file.end(file.add(`/Type /Catalog /Pages ${pages} 0 R`));
}

/** From the lower left corner, where printers begin to count dots; what is printed sideways is turned to the left. */
function placement({ dpi, orientation }: LabelPaper, width: number, height: number): string {
  const [across, down] = [points(width / dpi), points(height / dpi)];
  if (orientation === 'landscape') return `0 ${across} -${down} 0 ${down} 0`;
  return `${across} 0 0 ${down} 0 0`;
}

/** Numbered objects, and at the end where each of them begins. */
class PdfFile {
  private readonly parts: Buffer[] = [Buffer.from('%PDF-1.5\n%\xe2\xe3\xcf\xd3\n', 'latin1')];
  private readonly starts: number[] = [];
  private length = this.parts[0]?.length ?? 0;

  /** A number for what can be written only later. */
  reserve(): number {
    return this.starts.push(0);
  }

  add(entries: string, stream?: Buffer): number {
    const number = this.reserve();
    this.fill(number, entries, stream);
    return number;
  }

  fill(number: number, entries: string, stream?: Buffer): void {
    this.starts[number - 1] = this.length;
    const length = stream ? ` /Length ${stream.length}` : '';
    this.write(`${number} 0 obj\n<< ${entries}${length} >>\n`);
    if (stream) for (const part of ['stream\n', stream, '\nendstream\n']) this.write(part);
    this.write('endobj\n');
  }

  end(root: number): Buffer {
    const table = this.length;
    const entries = this.starts.map((start) => `${String(start).padStart(10, '0')} 00000 n \n`);
    const count = this.starts.length + 1;
    this.write(`xref\n0 ${count}\n0000000000 65535 f \n${entries.join('')}`);
    this.write(`trailer\n<< /Size ${count} /Root ${root} 0 R >>\nstartxref\n${table}\n%%EOF\n`);
    return Buffer.concat(this.parts);
  }

  private write(part: string | Buffer): void {
    const bytes = typeof part === 'string' ? Buffer.from(part, 'latin1') : part;
    this.parts.push(bytes);
    this.length += bytes.length;
  }
}
