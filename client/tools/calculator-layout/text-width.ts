let context: CanvasRenderingContext2D | null | undefined;

/** Some hosts leave the shorthand empty. */
function fontOf({ font, fontStyle, fontWeight, fontSize, fontFamily }: CSSStyleDeclaration): string {
  return font || `${fontStyle} ${fontWeight} ${fontSize} ${fontFamily}`;
}

/** Measures texts as this style draws them, without a layout of the page; null where nothing can be measured. */
export function textMeasure(style: CSSStyleDeclaration): ((text: string) => number) | null {
  context ??= document.createElement('canvas').getContext('2d');
  if (!context) return null;
  const canvas = context;
  const font = fontOf(style);
  return (text) => {
    canvas.font = font;
    return canvas.measureText(text).width;
  };
}
