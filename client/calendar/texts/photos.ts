type Files = Readonly<Record<string, string>>;

/**
 * In /calendar-photos/, by `short_name`: square drawings on nothing, to be shown whole on any light ground. None of their
 * colours is dark, so that words in ink stay readable over them.
 */
export const chinaPhotos: Files = {
  春节: 'spring-festival.webp',
  除夕: 'spring-festival.webp',
  元宵节: 'lantern-festival.webp',
  清明节: 'qingming.webp',
  端午节: 'dragon-boat.webp',
  七夕节: 'qixi.webp',
  中秋节: 'mid-autumn.webp',
  重阳节: 'double-ninth.webp',
  国庆节: 'national-day.webp',
  九一八: 'china-september-18.webp',
  七七事变: 'china-july-7.webp',
  抗战胜日: 'china-victory-september-3.webp',
  国家公祭日: 'china-nanjing-memorial.webp',
  立春: 'solar-term-lichun.webp',
  立秋: 'solar-term-liqiu.webp',
  寒露: 'solar-term-hanlu.webp',
  立冬: 'solar-term-lidong.webp',
  冬至: 'solar-term-dongzhi.webp',
};

/** By `spanish_name`. */
export const argentinaPhotos: Files = {
  'Año Nuevo': 'argentina-new-year.webp',
  Carnaval: 'argentina-carnival.webp',
  'Día Nacional de la Memoria por la Verdad y la Justicia': 'argentina-memory-justice.webp',
  'Jueves Santo': 'argentina-holy-week.webp',
  'Viernes Santo': 'argentina-holy-week.webp',
  'Día del Veterano y de los Caídos en la Guerra de Malvinas': 'argentina-malvinas.webp',
  'Día del Trabajo': 'argentina-labor.webp',
  'Día de la Revolución de Mayo': 'argentina-may-independence.webp',
  'Paso a la Inmortalidad del General Martín Miguel de Güemes': 'argentina-guemes.webp',
  'Paso a la Inmortalidad del General Manuel Belgrano': 'argentina-belgrano.webp',
  'Día de la Independencia': 'argentina-independence.webp',
  'Paso a la Inmortalidad del General José de San Martín': 'argentina-san-martin.webp',
  'Día del Respeto a la Diversidad Cultural': 'argentina-cultural-diversity.webp',
  'Día de la Soberanía Nacional': 'argentina-sovereignty.webp',
  'Día de la Inmaculada Concepción de María': 'argentina-christmas-newyear.webp',
  Navidad: 'argentina-christmas-newyear.webp',
  'Día no laborable con fines turísticos': 'argentina-tourism.webp',
};
