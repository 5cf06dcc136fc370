/**
 * The shop's shelves as text. A category begins without an indent and is followed by its IVA rate and usual profit; its
 * subcategories are indented and may have a rate of their own. A product stands behind a dash: Chinese and Spanish name;
 * price of the first size; sizes; kinds, where "=" is the plain one. A star marks what is imported from China. A name
 * in brackets only heads its kinds, which have names of their own. "kg" alone as size is sold loose.
 */
export const food = `
粮油调味 21 30
  食用油
    - 葵花籽油 ACEITE DE GIRASOL; 3190; 900 ml, 1.5 L, 5 L; =, 高油酸 ALTO OLEICO
    - 混合油 ACEITE MEZCLA; 2780; 900 ml, 1.5 L; =
    - 玉米油 ACEITE DE MAÍZ; 4350; 900 ml, 1.5 L; =
    - 橄榄油 ACEITE DE OLIVA; 11900; 500 ml, 1 L, 250 ml; 特级初榨 EXTRA VIRGEN, 经典 CLÁSICO, 浓郁 INTENSO
    - 喷雾油 ROCÍO VEGETAL; 4100; 120 g; =, 黄油味 SABOR MANTECA, 橄榄 OLIVA
  米面豆类 10.5
    - 长粒米 ARROZ LARGO FINO; 2350; 1 kg, 500 g; =, 不粘锅 NO SE PASA, 蒸谷 PARBOIL
    - 双糯米 ARROZ DOBLE CAROLINA; 3100; 1 kg, 500 g; =
    - 糙米 ARROZ INTEGRAL; 2650; 1 kg, 500 g; =
    - 小麦粉 HARINA DE TRIGO; 1130; 1 kg; 四零 0000, 三零 000, 自发 LEUDANTE, 全麦 INTEGRAL
    - 玉米糊 POLENTA INSTANTÁNEA; 1480; 500 g, 1 kg; =
    - 小扁豆 LENTEJAS SECAS; 2250; 500 g, 400 g; =
    - 白芸豆 POROTOS ALUBIA; 2400; 500 g; =
    - 鹰嘴豆 GARBANZOS SECOS; 2550; 500 g; =
    - 面包糠 PAN RALLADO; 1890; 500 g, 1 kg; =, 蒜香 AJO Y PEREJIL
  意面
    - 意大利面 FIDEOS SECOS; 1580; 500 g; 细长 SPAGHETTI, 通心 MOSTACHOL, 螺旋 TIRABUZÓN, 扁 TALLARÍN, 蝴蝶 MOÑITO, 汤用 DEDALITO
    - 鸡蛋面 FIDEOS AL HUEVO; 2390; 500 g; 扁 CINTAS, 鸟巢 NIDOS
    - 全麦面 FIDEOS INTEGRALES; 2280; 500 g; 细长 SPAGHETTI, 螺旋 TIRABUZÓN
  调味酱料
    - 番茄酱 SALSA LISTA; 1420; 340 g; 经典 POMAROLA, 披萨 PIZZA, 罗勒 CON ALBAHACA, 蘑菇 CON HONGOS
    - 番茄泥 PURÉ DE TOMATE; 1050; 520 g, 210 g; =
    - 美乃滋 MAYONESA; 2480; 475 g, 237 g, 950 g; 经典 CLÁSICA, 低脂 LIGHT, 橄榄油 CON OLIVA
    - 番茄沙司 KETCHUP; 2190; 250 g, 500 g; =, 辣味 PICANTE
    - 芥末酱 MOSTAZA; 1490; 250 g, 500 g; =, 蜂蜜 CON MIEL
    - 醋 VINAGRE; 1350; 500 ml, 1 L; 酒精 DE ALCOHOL, 苹果 DE MANZANA, 葡萄酒 DE VINO
    - 香醋 ACETO BALSÁMICO; 3950; 250 ml, 500 ml; =
    - 浓汤块 CALDO EN CUBOS; 1780; 12 u, 6 u; 鸡肉 GALLINA, 牛肉 CARNE, 蔬菜 VERDURA
    - 即食汤 SOPA INSTANTÁNEA; 1950; 5 u; 南瓜 ZAPALLO, 鸡肉 POLLO, 芦笋 ESPÁRRAGOS
  罐头
    - 金枪鱼 ATÚN; 3390; 170 g; 油浸 EN ACEITE, 水浸 AL NATURAL, 碎块 DESMENUZADO
    - 鲭鱼 CABALLA EN ACEITE; 3650; 300 g; =
    - 去皮番茄 TOMATE PERITA; 1690; 400 g; 整颗 ENTERO, 切丁 CUBETEADO
    - 豌豆 ARVEJAS; 950; 300 g; =, 新鲜 FRESCAS
    - 甜玉米 CHOCLO EN GRANO; 1490; 300 g; =, 奶油 CREMOSO
    - 糖水桃 DURAZNOS EN MITADES; 3850; 820 g; =, 清淡 LIGHT
    - 绿橄榄 ACEITUNAS VERDES; 3190; 330 g, 180 g; 带核 ENTERAS, 去核 DESCAROZADAS, 夹心 RELLENAS
    - 棕榈芯 PALMITOS; 6350; 400 g; 整根 ENTEROS, 切片 RODAJAS
  糖盐香料
    - 白糖 AZÚCAR; 1240; 1 kg; =, 普通 COMÚN TIPO A, 有机 ORGÁNICA
    - 红糖 AZÚCAR RUBIA; 1690; 1 kg; =
    - 甜味剂 EDULCORANTE LÍQUIDO; 2890; 250 ml, 500 ml; =, 甜叶菊 STEVIA
    - 细盐 SAL FINA; 990; 500 g, 1 kg; =, 低钠 BAJO SODIO
    - 粗盐 SAL GRUESA; 950; 1 kg; =, 烧烤 PARRILLERA
    - (香料 ESPECIAS); 890; 25 g, 50 g; 牛至 ORÉGANO, 甜椒粉 PIMENTÓN, 孜然 COMINO, 黑胡椒 PIMIENTA NEGRA, 阿根廷青酱料 CHIMICHURRI, 辣椒碎 AJÍ MOLIDO, 月桂 LAUREL
    - 泡打粉 POLVO PARA HORNEAR; 980; 50 g; =

冲调早餐 21 32
  马黛茶
    - 马黛茶 YERBA MATE; 2950; 500 g, 1 kg; 柔和 SUAVE, 传统 TRADICIONAL, 带梗 CON PALO, 无梗 DESPALADA, 草本 COMPUESTA
    - 马黛茶包 MATE COCIDO; 1890; 25 u, 50 u; =, 薄荷 CON MENTA
  咖啡茶
    - 速溶咖啡 CAFÉ INSTANTÁNEO; 9870; 170 g, 100 g; 柔和 SUAVE, 浓郁 INTENSO, 低因 DESCAFEINADO
    - 研磨咖啡 CAFÉ MOLIDO; 8450; 250 g, 500 g; 焦糖烘焙 TORRADO, 中度 TOSTADO
    - 茶包 TÉ EN SAQUITOS; 1480; 25 u, 50 u; 红 NEGRO, 柠檬 LIMÓN, 绿 VERDE, 茉莉 JAZMÍN, 洋甘菊 MANZANILLA, 椴花 TILO
    - 可可粉 CACAO EN POLVO; 3290; 360 g, 180 g, 800 g; =, 低糖 SIN AZÚCAR
  谷物麦片
    - 燕麦片 AVENA; 1950; 400 g, 800 g; 即食 INSTANTÁNEA, 传统 TRADICIONAL
    - 玉米片 COPOS DE MAÍZ; 3350; 300 g, 500 g; 原味 NATURALES, 糖霜 AZUCARADOS
    - 麦圈 AROS DE CEREAL; 3680; 250 g; 水果 FRUTALES, 蜂蜜 CON MIEL, 巧克力 DE CHOCOLATE
    - 格兰诺拉 GRANOLA; 4290; 350 g; 坚果 CON FRUTOS SECOS, 葡萄干 CON PASAS, 巧克力 CON CHOCOLATE
  果酱甜酱
    - 焦糖奶酱 DULCE DE LECHE; 3675; 400 g, 1 kg, 250 g; 传统 CLÁSICO, 糕点 REPOSTERO, 殖民地风味 COLONIAL
    - 果酱 MERMELADA; 2890; 454 g, 390 g; 草莓 FRUTILLA, 桃子 DURAZNO, 杏 DAMASCO, 橙子 NARANJA, 李子 CIRUELA, 低糖草莓 FRUTILLA LIGHT
    - 蜂蜜 MIEL DE ABEJA; 4950; 500 g, 250 g, 1 kg; 多花 MULTIFLORA, 草原 DE PRADERA
    - 榅桲冻 DULCE DE MEMBRILLO; 2450; 500 g, 700 g; =
    - 花生酱 PASTA DE MANÍ; 4150; 370 g; =, 颗粒 CROCANTE

休闲零食 21 38
  饼干
    - 苏打饼干 GALLETITAS DE AGUA; 1350; 300 g, 100 g; =, 少盐 SIN SAL, 芝麻 CON SÉSAMO
    - 夹心饼干 GALLETITAS RELLENAS; 1590; 118 g, 354 g; 巧克力 CHOCOLATE, 香草 VAINILLA, 草莓 FRUTILLA, 柠檬 LIMÓN
    - 甜饼干 GALLETITAS DULCES; 1480; 170 g, 390 g; 香草 VAINILLA, 可可 CACAO, 椰子 COCO, 蜂蜜 MIEL
    - 什锦饼干 GALLETITAS SURTIDAS; 2980; 400 g; 经典 CLÁSICAS, 精选 SELECCIÓN
    - 夹心糕 ALFAJOR; 1250; 60 g, 85 g; 巧克力 DE CHOCOLATE, 白巧克力 BLANCO, 三层 TRIPLE, 玉米淀粉 DE MAICENA, 水果 DE FRUTA
    - 米饼 GALLETAS DE ARROZ; 1490; 120 g; 原味 SIN SAL, 甜味 DULCES
  膨化坚果
    - 薯片 PAPAS FRITAS; 3190; 145 g, 85 g, 250 g; 原味 CLÁSICAS, 波浪 ONDULADAS, 奶酪 CHEDDAR, 洋葱 CEBOLLA, 烧烤 ASADO
    - 芝士玉米条 PALITOS DE QUESO; 2150; 120 g, 80 g; =, 火腿 JAMÓN
    - 咸脆棒 PALITOS SALADOS; 1190; 130 g, 300 g; =
    - 花生 MANÍ; 1650; 120 g, 300 g; 盐焗 SALADO, 原味 SIN SAL, 日式脆皮 JAPONÉS
    - 什锦坚果 MIX DE FRUTOS SECOS; 4390; 150 g, 300 g; =, 热带 TROPICAL
    - 葡萄干 PASAS DE UVA; 1890; 150 g, 300 g; =
  糖果
    - 软糖 GOMITAS; 1390; 80 g, 150 g; 水果 FRUTALES, 酸味 ÁCIDAS, 桉树 EUCALIPTO
    - 硬糖 CARAMELOS; 1950; 150 g, 500 g; 水果 FRUTALES, 牛奶 DE LECHE, 薄荷 MENTA, 蜂蜜 DE MIEL
    - 口香糖 CHICLES; 650; 14 g, 28 g; 薄荷 MENTA, 草莓 FRUTILLA, 薄荷脑 MENTOL
    - 棒棒糖 CHUPETINES; 290; 1 u, 24 u; 水果 FRUTALES, 夹心 RELLENOS
    - 花生糖 TURRÓN DE MANÍ; 450; 25 g, 50 g; =
  巧克力
    - 巧克力板 CHOCOLATE EN TABLETA; 3890; 100 g, 55 g, 150 g; 牛奶 CON LECHE, 黑 AMARGO, 白 BLANCO, 杏仁 CON ALMENDRAS, 花生 CON MANÍ
    - 巧克力棒 BARRITA BAÑADA; 1150; 30 g, 45 g; 焦糖 DE CARAMELO, 花生 DE MANÍ, 椰子 DE COCO
    - 巧克力豆 CONFITES DE CHOCOLATE; 1690; 50 g, 150 g; =, 花生 CON MANÍ
  能量棒
    - 谷物棒 BARRA DE CEREAL; 690; 23 g; 苹果 MANZANA, 酸奶草莓 YOGUR Y FRUTILLA, 巧克力 CHOCOLATE, 杏仁 ALMENDRA
    - 蛋白棒 BARRA PROTEICA; 2390; 46 g; 花生酱 PASTA DE MANÍ, 饼干 COOKIES, 咖啡 CAFÉ

乳品冷藏 21 26
  牛奶 0
    - 全脂牛奶 LECHE ENTERA; 1890; 1 L, 500 ml; 盒装 LARGA VIDA, 袋装 EN SACHET
    - 低脂牛奶 LECHE DESCREMADA; 1930; 1 L; 盒装 LARGA VIDA, 袋装 EN SACHET, 无乳糖 SIN LACTOSA
    - 奶粉 LECHE EN POLVO; 9450; 800 g, 400 g; 全脂 ENTERA, 脱脂 DESCREMADA
  酸奶
    - 饮用酸奶 YOGUR BEBIBLE; 2690; 1 L, 185 g; 草莓 FRUTILLA, 香草 VAINILLA, 桃子 DURAZNO
    - 浓稠酸奶 YOGUR FIRME; 1150; 190 g, 120 g; 草莓 FRUTILLA, 香草 VAINILLA, 原味 NATURAL, 水果粒 CON FRUTAS
    - 谷物酸奶 YOGUR CON CEREALES; 1690; 149 g; 玉米片 COPOS, 巧克力圈 AROS DE CHOCOLATE
  奶酪
    - 涂抹奶酪 QUESO UNTABLE; 3250; 290 g, 190 g; 经典 CLÁSICO, 低脂 LIGHT, 香草 FINAS HIERBAS
    - 碎奶酪 QUESO RALLADO; 2150; 40 g, 120 g; =, 帕玛森 PARMESANO
    - 切片奶酪 QUESO EN FETAS; 3390; 180 g; 丹博 DANBO, 切达 CHEDDAR
    - 软奶酪 QUESO CREMOSO; 9980; kg; =, 低脂 LIGHT
    - 半硬奶酪 QUESO BARRA; 12400; kg; 丹博 DANBO, 马苏里拉 MUZZARELLA
    - 硬奶酪 QUESO DURO; 17900; kg; 萨丁 SARDO, 雷吉亚尼托 REGGIANITO
  黄油奶油
    - 黄油 MANTECA; 3190; 200 g, 100 g; =, 无盐 SIN SAL
    - 人造黄油 MARGARINA; 1890; 200 g, 500 g; =, 低脂 LIGHT
    - 奶油 CREMA DE LECHE; 2980; 350 ml, 200 ml; =, 低脂 LIGHT
  甜点面皮
    - 牛奶布丁 FLAN; 1290; 120 g; 香草 DE VAINILLA, 焦糖奶酱 CON DULCE DE LECHE
    - 奶油甜点 POSTRE LÁCTEO; 1390; 125 g; 巧克力 CHOCOLATE, 香草 VAINILLA, 焦糖奶酱 DULCE DE LECHE
    - 饺子皮 TAPAS PARA EMPANADAS; 2290; 12 u; 烤制 PARA HORNO, 千层 HOJALDRADAS, 油炸 PARA FREÍR
    - 馅饼皮 TAPAS PARA TARTA; 2150; 2 u; 经典 CRIOLLA, 千层 HOJALDRADA, 全麦 INTEGRAL
    - (鲜面食 PASTAS FRESCAS); 4290; 500 g; 奶酪方饺 RAVIOLES DE RICOTA, 菠菜方饺 RAVIOLES DE VERDURA, 土豆团子 ÑOQUIS DE PAPA, 火腿圆饺 SORRENTINOS
  鸡蛋 21 20
    - 鸡蛋 HUEVOS; 3290; 12 u, 6 u, 30 u; 白壳 BLANCOS, 红壳 COLORADOS, 散养 DE CAMPO

肉类熟食 10.5 28
  牛肉
    - (牛肉 CARNE VACUNA); 12900; kg; 牛肋排 ASADO DE TIRA, 牛里脊 LOMO, 牛臀尖 COLITA DE CUADRIL, 牛腩 FALDA, 牛腱 OSOBUCO, 牛肉馅 CARNE PICADA ESPECIAL, 炸牛排 MILANESA DE NALGA, 牛侧腹肉 VACÍO, 牛舌 LENGUA, 牛肚 MONDONGO
  禽肉
    - (鸡肉 POLLO); 4950; kg; 整鸡 POLLO ENTERO, 鸡胸肉 SUPREMA DE POLLO, 鸡腿 PATA Y MUSLO, 鸡翅 ALITAS DE POLLO, 鸡爪 PATITAS DE POLLO
    - 整鸭 PATO ENTERO; 11800; kg; =
  猪肉
    - (猪肉 CERDO); 7950; kg; 五花肉 PANCETA FRESCA, 排骨 COSTILLITAS DE CERDO, 猪肩肉 BONDIOLA, 猪腿肉 PERNIL, 猪蹄 PATITAS DE CERDO, 猪肉馅 CERDO PICADO
  火腿熟食 21 35
    - 熟火腿 JAMÓN COCIDO; 13900; kg; 经典 CLÁSICO, 特选 NATURAL
    - 生火腿 JAMÓN CRUDO; 26500; kg; =
    - 萨拉米 SALAMÍN; 19800; kg; 细粒 PICADO FINO, 粗粒 PICADO GRUESO, 米兰 MILÁN
    - 博洛尼亚肠 MORTADELA; 8900; kg; =, 开心果 CON PISTACHO
    - 切片火腿 JAMÓN COCIDO EN FETAS; 3290; 150 g, 200 g; =, 低盐 BAJO SODIO
  香肠 21 32
    - 法兰克福肠 SALCHICHAS; 2390; 6 u, 12 u; 经典 CLÁSICAS, 加长 LARGAS, 奶酪 CON QUESO
    - 鲜香肠 CHORIZO FRESCO; 8450; kg; 猪肉 PURO CERDO, 混合 MEZCLA, 迷你 CÓCTEL
    - 血肠 MORCILLA; 6390; kg; =, 巴斯克 VASCA

蔬菜水果 10.5 45
  蔬菜
    - (薯类 PAPAS); 1090; kg; 白皮土豆 PAPA BLANCA, 黑皮土豆 PAPA NEGRA, 红薯 BATATA
    - (葱类 CEBOLLAS); 1190; kg; 黄洋葱 CEBOLLA AMARILLA, 紫洋葱 CEBOLLA MORADA, 小葱 CEBOLLA DE VERDEO
    - 番茄 TOMATE; 2690; kg; 圆 REDONDO, 长 PERITA, 樱桃 CHERRY
    - (叶菜 VERDURA DE HOJA); 2350; kg; 大白菜 AKUSAY, 小白菜 PAK CHOI, 生菜 LECHUGA, 菠菜 ESPINACA, 卷心菜 REPOLLO, 甜菜叶 ACELGA
    - (根茎 RAÍCES); 1490; kg; 胡萝卜 ZANAHORIA, 白萝卜 NABO DAIKON, 甜菜头 REMOLACHA, 生姜 JENGIBRE
    - (瓜类 ZAPALLOS); 1290; kg; 长南瓜 ZAPALLO ANCO, 圆南瓜 ZAPALLO CABUTIA, 西葫芦 ZAPALLITO, 黄瓜 PEPINO
    - (辣椒茄子 MORRÓN Y BERENJENA); 3490; kg; 红椒 MORRÓN ROJO, 青椒 MORRÓN VERDE, 茄子 BERENJENA, 小辣椒 AJÍ PICANTE
    - 蒜 AJO; 6900; kg; =
  水果
    - 苹果 MANZANA; 2890; kg; 红 ROJA, 青 VERDE
    - 香蕉 BANANA; 2490; kg; =, 本地 NACIONAL
    - (柑橘 CÍTRICOS); 1590; kg; 橙子 NARANJA, 橘子 MANDARINA, 柠檬 LIMÓN, 葡萄柚 POMELO
    - 梨 PERA; 2590; kg; =
    - (时令水果 FRUTA DE ESTACIÓN); 3890; kg; 葡萄 UVA, 桃子 DURAZNO, 李子 CIRUELA, 草莓 FRUTILLA, 西瓜 SANDÍA, 甜瓜 MELÓN, 猕猴桃 KIWI, 牛油果 PALTA
  菌菇豆制品 10.5 40
    - 蘑菇 CHAMPIÑONES; 3490; 200 g; =, 切片 FILETEADOS
    - 平菇 GÍRGOLAS; 3980; 200 g; =
    - 豆芽 BROTES DE SOJA; 1290; 250 g, 500 g; =
    - 豆腐 TOFU; 3190; 400 g, 300 g; 老 FIRME, 嫩 SEDOSO, 烟熏 AHUMADO

面包糕点 10.5 40
  鲜面包
    - 面包 PAN; 2890; kg; 法式 FRANCÉS, 小圆 MIÑÓN, 全麦 INTEGRAL, 酸种 DE CAMPO
    - (糕点 FACTURAS); 5890; kg; 油酥饼 BIZCOCHOS DE GRASA, 小牛角包 MEDIALUNAS, 什锦甜酥 FACTURAS SURTIDAS, 层酥圈 CREMONA
  包装面包 21 32
    - 吐司 PAN LACTAL; 3190; 600 g, 330 g; 白 BLANCO, 全麦 INTEGRAL, 杂粮 MULTICEREAL
    - 汉堡胚 PAN PARA HAMBURGUESA; 2390; 4 u, 6 u; =, 芝麻 CON SÉSAMO
    - 热狗胚 PAN PARA PANCHO; 2290; 6 u; =
    - 烤面包片 TOSTADAS; 1890; 200 g; 经典 CLÁSICAS, 全麦 DE SALVADO, 甜味 DULCES
    - 薄饼 TORTILLAS DE TRIGO; 2690; 10 u; =, 全麦 INTEGRALES
  蛋糕 21 38
    - 布丁蛋糕 BUDÍN; 2190; 170 g, 250 g; 香草 VAINILLA, 柠檬 LIMÓN, 大理石 MARMOLADO, 橙子 NARANJA
    - 玛芬 MADALENAS; 2350; 250 g; 香草 VAINILLA, 巧克力粒 CON CHIPS
    - 蛋糕卷 PIONONO; 2490; 200 g; =, 巧克力 DE CHOCOLATE
    - 蛋糕粉 PREMEZCLA PARA TORTA; 2890; 540 g; 香草 VAINILLA, 巧克力 CHOCOLATE, 柠檬 LIMÓN

冷冻食品 21 33
  冷冻肉类
    - 牛肉汉堡 HAMBURGUESAS; 4890; 4 u, 2 u, 12 u; 经典 CLÁSICAS, 烧烤 PARRILLERAS
    - 鸡块 BOCADITOS DE POLLO; 4350; 380 g, 1 kg; =, 奶酪 CON QUESO
    - 鱼排 FILETES DE MERLUZA; 6890; 400 g, 800 g; 原味 SIN REBOZAR, 裹粉 REBOZADOS
  冷冻蔬菜
    - 冷冻薯条 PAPAS PREFRITAS; 3980; 700 g, 1.5 kg; 传统 TRADICIONALES, 细条 FINAS, 笑脸 CARITAS
    - (冷冻蔬菜 VERDURAS CONGELADAS); 2690; 300 g, 1 kg; 冷冻菠菜 ESPINACA CONGELADA, 冷冻西兰花 BRÓCOLI CONGELADO, 冷冻什锦菜 PRIMAVERA CONGELADA, 冷冻豌豆 ARVEJAS CONGELADAS
  冷冻主食
    - 披萨 PIZZA CONGELADA; 5290; 460 g; 马苏里拉 MUZZARELLA, 火腿 CON JAMÓN, 洋葱 FUGAZZETA
    - 冷冻饺子 EMPANADITAS CHINAS; 5690; 500 g, 1 kg; 猪肉白菜 CERDO Y REPOLLO, 韭菜鸡蛋 CIBOULETTE Y HUEVO, 牛肉 CARNE VACUNA, 三鲜 MARISCOS
    - 冷冻包子 BOLLOS AL VAPOR; 5390; 6 u, 12 u; 猪肉 DE CERDO, 豆沙 DE POROTO DULCE, 奶黄 DE CREMA
  冰淇淋
    - 桶装冰淇淋 HELADO; 7890; 1 L, 3 L; 奶油草莓 CREMA Y FRUTILLA, 焦糖奶酱 DULCE DE LECHE, 巧克力 CHOCOLATE, 香草 VAINILLA
    - 冰棍 PALITO HELADO; 890; 1 u, 6 u; 柠檬 LIMÓN, 草莓 FRUTILLA, 巧克力脆皮 BOMBÓN
`;
