/** Invented, like everything in the demonstration shop. */
const argentine = `TAMAREL, QUINTRAL, BRISOL, MOLLE VIEJO, ZORZALITO, LUNAREJA, CARDONAL, TACUARAL, PUESTO LARGO, TRES AROMOS,
  CALDENAR, PAMPERINA, VILLA ARRAYÁN, SOLEDUMBRE, DOÑA RAMIRA, DON EVARISTO, MISTOLAR, RUMILLO, ARENALITO, GRANJA TOTORA,
  MONTE CEIBAL, COPAHUAL, NOGALETO, OMBUSAL, CHAJÁ AZUL, LOMA BAYA, PIRINCHO, ALBARDÓN, TERO MANSO, AMANCAYA`;
const cellars = `FINCA LECHUZAS, CERRO MANSO, VIÑA ARRAYANAL, ALTO QUINTRAL, DOS ACEQUIAS, PIEDRA LAJA, VALLE TARDÍO, CASA OLMEDILLA,
  ÚLTIMO SURCO, PATIO DE PARRAS, ZONDALITO, RÍO CALLADO`;
const household = `ESPUMEL, NÍVALO, LUSTRINA, BURBUFÍN, CRISTALEJO, FRESQUIVA, PULCRÍN, ALBOREX, SUAVELIA, PIELUNA, CABELINA,
  MENTAFIN, BLANDEL, AROMILLA, LIMPIDAL, TERSALIA`;
const chinese = `禾溪坊 HE XI FANG, 云墨记 YUN MO JI, 鹤田村 HE TIAN CUN, 金穗湾 JIN SUI WAN, 松涧 SONG JIAN, 老巷灯 LAO XIANG DENG,
  竹里人家 ZHU LI, 海棠渡 HAI TANG DU, 石桥头 SHI QIAO TOU, 晨谷 CHEN GU`;

/** The same makers' further lines, for shops with more products than a maker has. */
const lines = ['', 'SELECCIÓN', 'FAMILIAR', 'DEL SUR', 'ORO', 'DE CAMPO', 'RESERVA', 'NATURAL', 'DON', 'AZUL', 'NORTE'];

export interface Brand {
  /** Counts the makers, for their barcodes. */
  number: number;
  /** Only brands from China have one. */
  chinese: string;
  spanish: string;
}

export type BrandGroup = 'argentine' | 'cellars' | 'household' | 'chinese';

const names: Record<BrandGroup, string[]> = {
  argentine: list(argentine),
  cellars: list(cellars),
  household: list(household),
  chinese: list(chinese),
};
const firstNumbers: Record<BrandGroup, number> = { argentine: 0, cellars: 500, household: 800, chinese: 1200 };

function list(text: string): string[] {
  return text.split(',').map((name) => name.trim());
}

/** The brands of a group without end; `place` counts from the best known. */
export function brandAt(group: BrandGroup, place: number): Brand {
  const known = names[group];
  const name = known[place % known.length] ?? '';
  const line = Math.floor(place / known.length);
  const [first = '', ...rest] = name.split(' ');
  const spanish = group === 'chinese' ? rest.join(' ') : name;
  const suffix = lines[line] ?? `N.º ${line}`;
  return {
    number: firstNumbers[group] + (place % known.length) + known.length * line,
    chinese: group === 'chinese' ? first : '',
    spanish: suffix ? `${spanish} ${suffix}` : spanish,
  };
}
