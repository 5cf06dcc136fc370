import type { CalculatorExportPage } from '../../tools/services';
import { money } from '../../ui/numbers/amounts';
import type { Slip } from './slip';

/** The slip as a picture, for where nothing prints. It leaves the product, so it carries its own colours. */

const width = 1240;
const margin = 72;
const right = width - margin;
const ink = '#211a15';
const quiet = '#6b5e52';
const rule = '#d8c7b0';

interface Look {
  x?: number;
  /** How wide it may become. */
  room?: number;
  color?: string;
  bold?: boolean;
  atRight?: boolean;
}

/** As many letters as stand beside each other, broken between words where there are any. */
const linesOf = (note: string): string[] => note.match(/\S.{0,38}(?=\s|$)|\S.{0,38}/g) ?? [];

/** Draws from top to bottom; `y` is the line that the next letters stand on. */
class Sheet {
  y = margin;
  readonly #family = getComputedStyle(document.body).fontFamily || 'sans-serif';

  constructor(private readonly brush: CanvasRenderingContext2D) {}

  /** Too long a text is drawn narrower: a name isn't cut off on what is signed. */
  write(text: string, size: number, look: Look = {}): void {
    const { x = margin, room = right - margin, color = ink, bold = false, atRight = false } = look;
    this.brush.font = `${bold ? 700 : 400} ${size}px ${this.#family}`;
    this.brush.fillStyle = color;
    this.brush.textAlign = atRight ? 'right' : 'left';
    this.brush.fillText(text, x, this.y, room);
  }

  line(): void {
    this.brush.fillStyle = rule;
    this.brush.fillRect(margin, this.y, right - margin, 2);
  }
}

export async function drawSlip(slip: Slip): Promise<CalculatorExportPage> {
  const canvas = document.createElement('canvas');
  const brush = canvas.getContext('2d');
  if (!brush) throw new Error('这台设备不能生成图片');
  canvas.width = width;
  canvas.height = 760 + slip.facts.length * 48 + slip.lines.length * 92 + linesOf(slip.note).length * 40;
  brush.fillStyle = '#fff';
  brush.fillRect(0, 0, canvas.width, canvas.height);
  drawContent(new Sheet(brush), slip);
  const { height } = canvas;
  const blob = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/jpeg', 0.94));
  // A phone keeps a canvas's pixels long after the last look at them
  canvas.width = canvas.height = 1;
  if (!blob) throw new Error('工资条图片没有生成，请重试');
  return { blob, width, height };
}

function drawContent(sheet: Sheet, { period, facts, lines, net, note }: Slip): void {
  const column = 440;
  sheet.y += 40;
  sheet.write('员工工资条 · Detalle de pago', 46, { bold: true });
  sheet.y += 56;
  sheet.write(period, 32, { color: quiet });
  sheet.y += 28;
  for (const { label, spanish, value } of facts) {
    sheet.y += 48;
    sheet.write(`${label} · ${spanish}`, 28, { color: quiet, room: column - margin - 24 });
    sheet.write(value, 32, { x: column, room: right - column, bold: true });
  }
  sheet.y += 40;
  for (const { label, spanish, how, amount } of lines) {
    sheet.line();
    sheet.y += 44;
    sheet.write(`${label} · ${spanish}`, 32, { room: 720 });
    sheet.write(money(amount), 34, { x: right, room: 340, bold: true, atRight: true });
    sheet.y += 34;
    sheet.write(how, 26, { color: quiet, room: 1000 });
    sheet.y += 14;
  }
  sheet.line();
  sheet.y += 70;
  sheet.write('实发工资 · Total a cobrar', 38, { bold: true, room: 620 });
  sheet.write(money(net), 54, { x: right, room: 460, bold: true, atRight: true });
  sheet.y += 20;
  for (const line of linesOf(note)) {
    sheet.y += 40;
    sheet.write(line, 28);
  }
  for (const signature of ['员工签名 · Firma de quien cobra', '老板 / 负责人 · Firma de quien paga']) {
    sheet.y += 110;
    sheet.write(`${signature}：____________________________`, 30);
  }
}
