const groupedByPoints = /^\d{1,3}(?:\.\d{3})+$/;

/** The price as it stands in its field, "$ 1.234,56", with a point as its decimal mark and nothing else: "1234.56". */
export function plainPrice(typed: string): string {
  const text = typed.replace(/[^\d,.-]/g, '');
  const [comma, point] = [text.lastIndexOf(','), text.lastIndexOf('.')];
  if (comma > point) return text.replaceAll('.', '').replace(',', '.');
  if (comma >= 0) return text.replaceAll(',', '');
  return groupedByPoints.test(text) ? text.replaceAll('.', '') : text;
}
