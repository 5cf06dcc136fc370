/** The provinces and their districts as the address service names them; a local answer when none is configured. */
const districts = {
  'Buenos Aires':
    'Adolfo Alsina, Adolfo Gonzales Chaves, Alberti, Almirante Brown, Arrecifes, Avellaneda, Ayacucho, Azul, Bahía Blanca, Balcarce, Baradero, Benito Juárez, Berazategui, Berisso, Bolívar, Bragado, Brandsen, Campana, Cañuelas, Capitán Sarmiento, Carlos Casares, Carlos Tejedor, Carmen de Areco, Castelli, Chacabuco, Chascomús, Chivilcoy, Colón, Coronel Dorrego, Coronel Pringles, Coronel Rosales, Coronel Suárez, Daireaux, Dolores, Ensenada, Escobar, Esteban Echeverría, Exaltación de la Cruz, Ezeiza, Florencio Varela, Florentino Ameghino, General Alvarado, General Alvear, General Arenales, General Belgrano, General Guido, General La Madrid, General Las Heras, General Lavalle, General Madariaga, General Paz, General Pinto, General Pueyrredón, General Rodríguez, General San Martín, General Viamonte, General Villegas, Guaminí, Hipólito Yrigoyen, Hurlingham, Ituzaingó, José C. Paz, Junín, La Costa, La Matanza, La Plata, Lanús, Laprida, Las Flores, Leandro N. Alem, Lezama, Lincoln, Lobería, Lobos, Lomas de Zamora, Luján, Magdalena, Maipú, Malvinas Argentinas, Mar Chiquita, Marcos Paz, Mercedes, Merlo, Monte, Monte Hermoso, Moreno, Morón, Navarro, Necochea, Nueve de Julio, Olavarría, Patagones, Pehuajó, Pellegrini, Pergamino, Pila, Pilar, Pinamar, Presidente Perón, Puan, Punta Indio, Quilmes, Ramallo, Rauch, Rivadavia, Rojas, Roque Pérez, Saavedra, Saladillo, Salliqueló, Salto, San Andrés de Giles, San Antonio de Areco, San Cayetano, San Fernando, San Isidro, San Miguel, San Nicolás, San Pedro, San Vicente, Suipacha, Tandil, Tapalqué, Tigre, Tordillo, Tornquist, Trenque Lauquen, Tres Arroyos, Tres de Febrero, Tres Lomas, Veinticinco de Mayo, Vicente López, Villa Gesell, Villarino, Zárate',
  'Ciudad Autónoma de Buenos Aires':
    'Comuna 1, Comuna 2, Comuna 3, Comuna 4, Comuna 5, Comuna 6, Comuna 7, Comuna 8, Comuna 9, Comuna 10, Comuna 11, Comuna 12, Comuna 13, Comuna 14, Comuna 15',
  Córdoba:
    'Calamuchita, Capital, Colón, Cruz del Eje, General Roca, General San Martín, Ischilín, Juárez Celman, Marcos Juárez, Minas, Pocho, Presidente Roque Sáenz Peña, Punilla, Río Cuarto, Río Primero, Río Seco, Río Segundo, San Alberto, San Javier, San Justo, Santa María, Sobremonte, Tercero Arriba, Totoral, Tulumba, Unión',
  'Santa Fe':
    'Belgrano, Caseros, Castellanos, Constitución, Garay, General López, General Obligado, Iriondo, La Capital, Las Colonias, Nueve de Julio, Rosario, San Cristóbal, San Javier, San Jerónimo, San Justo, San Lorenzo, San Martín, Vera',
  Mendoza:
    'Capital, General Alvear, Godoy Cruz, Guaymallén, Junín, La Paz, Las Heras, Lavalle, Luján de Cuyo, Maipú, Malargüe, Rivadavia, San Carlos, San Martín, San Rafael, Santa Rosa, Tunuyán, Tupungato',
  Tucumán:
    'Burruyacú, Capital, Chicligasta, Cruz Alta, Famaillá, Graneros, Juan Bautista Alberdi, La Cocha, Leales, Lules, Monteros, Río Chico, Simoca, Tafí del Valle, Tafí Viejo, Trancas, Yerba Buena',
  'Entre Ríos':
    'Colón, Concordia, Diamante, Federación, Federal, Feliciano, Gualeguay, Gualeguaychú, Islas del Ibicuy, La Paz, Nogoyá, Paraná, San Salvador, Tala, Uruguay, Victoria, Villaguay',
  Salta:
    'Anta, Cachi, Cafayate, Capital, Cerrillos, Chicoana, General Güemes, General José de San Martín, Guachipas, Iruya, La Caldera, La Candelaria, La Poma, La Viña, Los Andes, Metán, Molinos, Orán, Rivadavia, Rosario de la Frontera, Rosario de Lerma, San Carlos, Santa Victoria',
  Misiones:
    'Apóstoles, Cainguás, Candelaria, Capital, Concepción, Eldorado, General Manuel Belgrano, Guaraní, Iguazú, Leandro N. Alem, Libertador General San Martín, Montecarlo, Oberá, San Ignacio, San Javier, San Pedro, Veinticinco de Mayo',
  Chaco:
    'Almirante Brown, Bermejo, Chacabuco, Comandante Fernández, Doce de Octubre, Dos de Abril, Fray Justo Santa María de Oro, General Belgrano, General Donovan, General Güemes, Independencia, Libertad, Libertador General San Martín, Maipú, Mayor Luis J. Fontana, Nueve de Julio, O’Higgins, Presidencia de la Plaza, Primero de Mayo, Quitilipi, San Fernando, San Lorenzo, Sargento Cabral, Tapenagá, Veinticinco de Mayo',
  Corrientes:
    'Bella Vista, Berón de Astrada, Capital, Concepción, Curuzú Cuatiá, Empedrado, Esquina, General Alvear, General Paz, Goya, Itatí, Ituzaingó, Lavalle, Mburucuyá, Mercedes, Monte Caseros, Paso de los Libres, Saladas, San Cosme, San Luis del Palmar, San Martín, San Miguel, San Roque, Santo Tomé, Sauce',
  'Santiago del Estero':
    'Aguirre, Alberdi, Atamisqui, Avellaneda, Banda, Belgrano, Capital, Choya, Copo, Figueroa, General Taboada, Guasayán, Jiménez, Juan F. Ibarra, Loreto, Mitre, Moreno, Ojo de Agua, Pellegrini, Quebrachos, Río Hondo, Rivadavia, Robles, Salavina, San Martín, Sarmiento, Silípica',
  'San Juan':
    'Albardón, Angaco, Calingasta, Capital, Caucete, Chimbas, Iglesia, Jáchal, Nueve de Julio, Pocito, Rawson, Rivadavia, San Martín, Santa Lucía, Sarmiento, Ullum, Valle Fértil, Veinticinco de Mayo, Zonda',
  Jujuy:
    'Cochinoca, Doctor Manuel Belgrano, El Carmen, Humahuaca, Ledesma, Palpalá, Rinconada, San Antonio, San Pedro, Santa Bárbara, Santa Catalina, Susques, Tilcara, Tumbaya, Valle Grande, Yavi',
  'Río Negro':
    'Adolfo Alsina, Avellaneda, Bariloche, Conesa, El Cuy, General Roca, Nueve de Julio, Ñorquinco, Pichi Mahuida, Pilcaniyeu, San Antonio, Valcheta, Veinticinco de Mayo',
  Neuquén:
    'Aluminé, Añelo, Catán Lil, Chos Malal, Collón Curá, Confluencia, Huiliches, Lácar, Loncopué, Los Lagos, Minas, Ñorquín, Pehuenches, Picún Leufú, Picunches, Zapala',
  Formosa: 'Bermejo, Formosa, Laishí, Matacos, Patiño, Pilagás, Pilcomayo, Pirané, Ramón Lista',
  Chubut:
    'Biedma, Cushamen, Escalante, Florentino Ameghino, Futaleufú, Gaiman, Gastre, Languiñeo, Mártires, Paso de Indios, Rawson, Río Senguer, Sarmiento, Tehuelches, Telsen',
  'San Luis':
    'Ayacucho, Belgrano, Chacabuco, Coronel Pringles, General Pedernera, Gobernador Dupuy, Juan Martín de Pueyrredón, Junín, Libertador General San Martín',
  Catamarca:
    'Ambato, Ancasti, Andalgalá, Antofagasta de la Sierra, Belén, Capayán, Capital, El Alto, Fray Mamerto Esquiú, La Paz, Paclín, Pomán, Santa María, Santa Rosa, Tinogasta, Valle Viejo',
  'La Rioja':
    'Arauco, Capital, Castro Barros, Chamical, Chilecito, Coronel Felipe Varela, Famatina, General Ángel V. Peñaloza, General Belgrano, General Juan F. Quiroga, General Lamadrid, General Ocampo, General San Martín, Independencia, Rosario Vera Peñaloza, San Blas de los Sauces, Sanagasta, Vinchina',
  'La Pampa':
    'Atreucó, Caleu Caleu, Capital, Catriló, Chalileo, Chapaleufú, Chical Co, Conhelo, Curacó, Guatraché, Hucal, Lihuel Calel, Limay Mahuida, Loventué, Maracó, Puelén, Quemú Quemú, Rancul, Realicó, Toay, Trenel, Utracán',
  'Santa Cruz': 'Corpen Aike, Deseado, Güer Aike, Lago Argentino, Lago Buenos Aires, Magallanes, Río Chico',
  'Tierra del Fuego': 'Antártida Argentina, Islas del Atlántico Sur, Río Grande, Tolhuin, Ushuaia',
} as const;

/**
 * Keys like these come out of Object.keys in the order they are written, so Buenos Aires is first
 * and Tierra del Fuego last. The result is a plain string[] without the literal types of the
 * table, which lets readRegistration hold any submitted text against it: 'Córdoba' passes,
 * 'Montevideo' is refused. This list and the lookup below are both taken from the one table, so a
 * province added there can at once be registered and asked for its districts. Respelling a key
 * changes the accepted form value as well, and the old spelling is then refused.
 */
export const provinces = Object.keys(districts);

/**
 * A Map answers only for the keys that were put into it. The province asked for comes from a query
 * string, and indexing the object itself with 'constructor' would reach the function that every
 * object inherits, which has no split, so the request would fail. The Map gives undefined for it,
 * which ends as an empty list. The string types also allow a lookup by any text, where the literal
 * keys of the table would not take a plain string as an index. The values stay whole lines here
 * and are cut up only when somebody asks.
 */
const byProvince = new Map<string, string>(Object.entries(districts));

/**
 * Splits on a comma followed by one space, so 'Formosa' gives nine names from 'Bermejo' to 'Ramón
 * Lista', and 'Santa Cruz' gives seven. A missing space in the table would join two districts into
 * one name, and a name that held a comma and a space would come apart. The province must match its
 * key letter for letter: 'Cordoba' without the accent or an empty text finds nothing, the split is
 * skipped, and the caller gets an empty list, not an error. Each call makes a new array, so
 * changing it leaves the table alone.
 */
export const districtsOf = (province: string): string[] => byProvince.get(province)?.split(', ') ?? [];
