/** Written as `food` is. */
export const drinksAndHousehold = `
饮料 21 28
  汽水
    - 汽水 GASEOSA; 2950; 1.5 L, 2.25 L, 500 ml, 354 ml; 可乐 COLA, 无糖可乐 COLA SIN AZÚCAR, 柠檬 LIMA LIMÓN, 橙子 NARANJA, 葡萄柚 POMELO, 奎宁 TÓNICA
    - 苏打水 SODA; 1650; 1.5 L, 2 L; =, 虹吸瓶 EN SIFÓN
  果汁
    - 果汁 JUGO LISTO; 1990; 1 L, 200 ml; 橙子 NARANJA, 苹果 MANZANA, 桃子 DURAZNO, 什锦 MULTIFRUTA
    - 冲饮粉 JUGO EN POLVO; 290; 18 g, 7 g; 橙子 NARANJA, 苹果 MANZANA, 菠萝 ANANÁ, 桃子 DURAZNO, 草莓 FRUTILLA
    - 浓缩果汁 JUGO CONCENTRADO; 3290; 1.5 L; 橙子 NARANJA, 葡萄柚 POMELO
  矿泉水
    - 矿泉水 AGUA MINERAL; 1290; 1.5 L, 2 L, 500 ml, 6 L; 无气 SIN GAS, 含气 CON GAS
    - 风味水 AGUA SABORIZADA; 1890; 1.5 L, 500 ml; 苹果 MANZANA, 葡萄柚 POMELO, 柠檬 LIMONADA, 梨 PERA
  功能饮料
    - 能量饮料 BEBIDA ENERGIZANTE; 2390; 473 ml, 250 ml; 经典 CLÁSICA, 无糖 SIN AZÚCAR, 热带 TROPICAL
    - 运动饮料 BEBIDA ISOTÓNICA; 2190; 500 ml, 995 ml; 红果 FRUTOS ROJOS, 柠檬 LIMÓN, 蓝莓 ARÁNDANO
    - 植物饮料 BEBIDA VEGETAL; 3490; 1 L; 杏仁 DE ALMENDRAS, 大豆 DE SOJA, 燕麦 DE AVENA

酒类 21 35
  啤酒
    - 啤酒 CERVEZA; 2690; 1 L, 473 ml, 710 ml, 330 ml; 淡色 RUBIA, 红 ROJA, 黑 NEGRA, 精酿 IPA, 无醇 SIN ALCOHOL
  葡萄酒
    - 红葡萄酒 VINO TINTO; 6980; 750 ml; 马尔贝克 MALBEC, 赤霞珠 CABERNET, 梅洛 MERLOT, 西拉 SYRAH, 混酿 BLEND, 伯纳达 BONARDA
    - 白葡萄酒 VINO BLANCO; 5890; 750 ml; 霞多丽 CHARDONNAY, 托伦特斯 TORRONTÉS, 长相思 SAUVIGNON, 甜 DULCE
    - 餐酒 VINO DE MESA; 1990; 1 L, 1.25 L; 红 TINTO, 白 BLANCO
  起泡酒
    - 起泡酒 ESPUMANTE; 8490; 750 ml; 特干 EXTRA BRUT, 自然 BRUT NATURE, 甜型 DULCE
    - 苹果酒 SIDRA; 3290; 710 ml; 经典 CLÁSICA, 桃红 ROSÉ
  烈酒
    - 苦味利口酒 FERNET; 11990; 750 ml, 450 ml, 1 L; =, 薄荷 MENTA
    - 威士忌 WHISKY; 19800; 750 ml, 1 L; 本地 NACIONAL, 调和 BLENDED
    - 伏特加 VODKA; 8950; 750 ml; =, 柑橘 CITRUS, 浆果 BERRIES
    - 金酒 GIN; 13900; 750 ml; 伦敦干 LONDON DRY, 粉红 PINK, 草本 BOTÁNICO
    - 白酒 LICOR DE SORGO; 15900; 500 ml, 125 ml; 浓香 FUERTE, 清香 SUAVE
  开胃酒
    - 开胃酒 APERITIVO; 5690; 750 ml, 1 L; 苦橙 DE NARANJA, 香草 DE HIERBAS
    - 味美思 VERMUT; 5190; 950 ml; 红 ROSSO, 白 BIANCO

清洁用品 21 33
  洗衣
    - 洗衣液 JABÓN LÍQUIDO PARA ROPA; 8990; 3 L, 800 ml, 1.5 L; 经典 CLÁSICO, 柔顺 CON SUAVIZANTE, 婴儿 PIEL SENSIBLE, 补充装 REPUESTO
    - 洗衣粉 JABÓN EN POLVO; 3890; 800 g, 3 kg, 400 g; 手用 MANUAL, 机用 BAJA ESPUMA
    - 柔顺剂 SUAVIZANTE; 3190; 900 ml, 3 L; 清新 FRESCO, 花香 FLORAL, 薰衣草 LAVANDA
    - 洗衣皂 JABÓN PAN PARA ROPA; 890; 150 g, 200 g; 白色 BLANCO, 椰油 DE COCO
    - 去渍剂 QUITAMANCHAS; 4290; 450 g, 900 ml; 白色衣物 ROPA BLANCA, 彩色衣物 ROPA COLOR
  厨房清洁
    - 洗洁精 DETERGENTE; 2290; 500 ml, 750 ml, 300 ml; 柠檬 LIMÓN, 芦荟 ALOE, 苹果 MANZANA, 浓缩 CONCENTRADO
    - 去油剂 DESENGRASANTE; 3090; 500 ml; 喷雾 GATILLO, 补充装 REPUESTO
    - 海绵 ESPONJA DE COCINA; 790; 1 u, 3 u; 经典 CLÁSICA, 不刮伤 NO RAYA
    - 抹布 PAÑO MULTIUSO; 1290; 3 u, 1 u; =, 超细纤维 MICROFIBRA
  地面消毒
    - 漂白水 LAVANDINA; 1490; 1 L, 2 L, 4 L; 经典 CLÁSICA, 香味 PERFUMADA, 凝胶 EN GEL
    - 地面清洁剂 LIMPIADOR DE PISOS; 1990; 900 ml, 4 L; 薰衣草 LAVANDA, 松木 PINO, 柑橘 CÍTRICO, 花香 FLORAL
    - 消毒喷雾 DESINFECTANTE AEROSOL; 3890; 360 ml; 原味 ORIGINAL, 柠檬 LIMÓN, 花园 JARDÍN
    - 空气清新剂 AROMATIZANTE; 2690; 360 ml, 250 ml; 香草 VAINILLA, 海洋 BRISA MARINA, 茉莉 JAZMÍN
    - 杀虫剂 INSECTICIDA; 4190; 360 ml; 飞虫 MOSCAS Y MOSQUITOS, 蟑螂 CUCARACHAS
  纸品
    - 卫生纸 PAPEL HIGIÉNICO; 3290; 4 rollo, 6 rollo, 12 rollo; 单层 HOJA SIMPLE, 双层 DOBLE HOJA, 香味 PERFUMADO
    - 厨房纸 ROLLO DE COCINA; 2390; 3 rollo, 1 rollo; =, 加大 EXTRA GRANDE
    - 餐巾纸 SERVILLETAS DE PAPEL; 1190; 70 u, 100 u, 300 u; =
    - 纸巾 PAÑUELOS DESCARTABLES; 890; 10 u, 100 u; =
  垃圾袋保鲜
    - 垃圾袋 BOLSAS DE RESIDUOS; 1690; 10 u, 30 u; 小号 45X60, 中号 60X90, 大号 80X110
    - 保鲜膜 FILM ADHERENTE; 2190; 30 m, 50 m; =
    - 铝箔 PAPEL ALUMINIO; 2290; 5 m, 10 m; =

个人护理 21 36
  洗发护发
    - 洗发水 SHAMPOO; 4290; 400 ml, 200 ml, 750 ml; 滋养 NUTRITIVO, 去屑 ANTICASPA, 柔亮 BRILLO, 儿童 INFANTIL
    - 护发素 ACONDICIONADOR; 4290; 400 ml, 200 ml; 滋养 NUTRITIVO, 柔亮 BRILLO, 卷发 RIZOS
    - 染发剂 TINTURA PARA CABELLO; 5890; 1 u; 黑色 NEGRO, 深棕 CASTAÑO OSCURO, 浅棕 CASTAÑO CLARO, 金色 RUBIO
  沐浴护肤
    - 香皂 JABÓN DE TOCADOR; 990; 125 g, 90 g; 杏仁 ALMENDRAS, 芦荟 ALOE, 玫瑰 ROSAS, 抗菌 ANTIBACTERIAL
    - 沐浴露 GEL DE DUCHA; 3690; 250 ml, 400 ml; 清新 FRESCURA, 燕麦 AVENA
    - 润肤乳 CREMA CORPORAL; 4890; 400 ml, 200 ml; 干性 PIEL SECA, 芦荟 ALOE, 芳香 PERFUMADA
    - 防晒霜 PROTECTOR SOLAR; 12900; 180 ml; 三十 FPS 30, 五十 FPS 50
  口腔护理
    - 牙膏 CREMA DENTAL; 2390; 90 g, 140 g; 薄荷 MENTA, 美白 BLANQUEADORA, 儿童 INFANTIL, 三效 TRIPLE ACCIÓN
    - 牙刷 CEPILLO DENTAL; 1890; 1 u, 2 u; 软毛 SUAVE, 中毛 MEDIO, 儿童 INFANTIL
    - 漱口水 ENJUAGUE BUCAL; 4190; 500 ml, 250 ml; 薄荷 MENTA, 无酒精 SIN ALCOHOL
  止汗剃须
    - 止汗喷雾 DESODORANTE AEROSOL; 2890; 150 ml, 90 ml; 男士 HOMBRE, 女士 MUJER, 无香 SIN PERFUME
    - 剃须刀 MÁQUINA DE AFEITAR; 1690; 2 u, 5 u; 双刃 DOBLE HOJA, 三刃 TRIPLE HOJA
    - 剃须泡沫 ESPUMA DE AFEITAR; 4590; 150 ml; =, 敏感 PIEL SENSIBLE
  女性婴儿
    - 卫生巾 TOALLAS FEMENINAS; 1890; 8 u, 16 u; 日用 NORMAL, 夜用 NOCTURNA, 超薄 ULTRAFINA
    - 纸尿裤 PAÑALES; 9890; 30 u, 60 u; 小号 TALLE P, 中号 TALLE M, 大号 TALLE G, 加大 TALLE XG
    - 湿巾 TOALLITAS HÚMEDAS; 2390; 50 u, 100 u; =, 芦荟 CON ALOE

中国食品 21 42
  酱油醋
    * 酱油 SALSA DE SOJA; 4890; 500 ml, 1.75 L, 150 ml; 生抽 CLARA, 老抽 OSCURA, 蒸鱼 PARA PESCADO, 薄盐 BAJA EN SAL
    * 蚝油 SALSA DE OSTRAS; 5690; 510 g, 2.27 kg; =, 素食 VEGETARIANA
    * (中式醋 VINAGRES CHINOS); 4290; 500 ml, 420 ml; 陈醋 VINAGRE NEGRO, 米醋 VINAGRE DE ARROZ
    * 料酒 VINO DE COCINA; 3890; 500 ml, 1 L; =
    * 芝麻油 ACEITE DE SÉSAMO; 6890; 210 ml, 400 ml; =, 深色 NEGRO
  方便面粉丝
    * 方便面 FIDEOS INSTANTÁNEOS; 2190; 104 g, 520 g; 红烧牛肉 CARNE GUISADA, 老坛酸菜 VERDURA AGRIA, 香菇炖鸡 POLLO Y HONGOS, 海鲜 MARISCOS, 香辣 PICANTE
    * 挂面 FIDEOS DE TRIGO; 2690; 400 g, 900 g; 细 FINOS, 宽 ANCHOS, 鸡蛋 AL HUEVO
    * 粉丝 FIDEOS DE ALMIDÓN; 2890; 250 g, 500 g; 绿豆 DE MUNG, 红薯 DE BATATA
    * 米粉 FIDEOS DE ARROZ; 3190; 400 g; 细 FINOS, 宽 ANCHOS
  火锅调料
    * 火锅底料 BASE PARA OLLA CALIENTE; 6490; 200 g, 400 g; 牛油 PICANTE, 番茄 TOMATE, 菌汤 HONGOS
    * 辣椒酱 SALSA DE CHILE; 5390; 210 g, 275 g; 香脆 CROCANTE, 豆豉 CON POROTO NEGRO, 牛肉 CON CARNE
    * 豆瓣酱 PASTA DE HABAS; 4690; 500 g; =, 红油 EN ACEITE
    * (中式香料 ESPECIAS CHINAS); 1990; 30 g, 50 g; 五香粉 CINCO ESPECIAS, 花椒 PIMIENTA DE SICHUAN, 八角 ANÍS ESTRELLADO, 孜然 COMINO
  腌菜干货
    * 榨菜 MOSTAZA ENCURTIDA; 1090; 80 g, 300 g; 原味 NATURAL, 麻辣 PICANTE
    * 干香菇 HONGOS SHIITAKE SECOS; 5990; 100 g, 250 g; =, 精选 SELECCIÓN
    * 木耳 HONGO NEGRO SECO; 4890; 100 g; =
    * 紫菜 ALGAS SECAS; 3290; 50 g, 100 g; 汤用 PARA SOPA, 寿司 PARA SUSHI
    * 腐竹 YUBA SECA; 4390; 250 g; =
  中式零食饮品
    * 瓜子 SEMILLAS DE GIRASOL; 2890; 150 g, 260 g; 五香 CINCO ESPECIAS, 焦糖 CARAMELO, 核桃味 NUEZ
    * 辣条 TIRAS DE TRIGO PICANTES; 1490; 65 g, 106 g; =, 甜味 AGRIDULCES
    * 凉茶 TÉ DE HIERBAS; 2390; 310 ml, 500 ml; =, 无糖 SIN AZÚCAR
    * 茉莉花茶 TÉ DE JAZMÍN; 5890; 100 g, 200 g; =, 特级 PREMIUM
    * 椰汁 BEBIDA DE COCO; 2990; 245 ml, 1 L; =

日用百货 21 45
  电池灯泡
    - 电池 PILAS ALCALINAS; 3890; 4 u, 2 u; 五号 AA, 七号 AAA, 方形 9V
    - 灯泡 LÁMPARA LED; 1890; 1 u; 九瓦 FRÍA 9W, 十二瓦 FRÍA 12W, 暖光 CÁLIDA 9W
  厨房用具
    - 塑料杯 VASOS DESCARTABLES; 1590; 50 u, 100 u; 小 180 CC, 大 300 CC
    - 保鲜盒 RECIPIENTE HERMÉTICO; 3290; 1 u; 小 500 ML, 中 1 L, 大 2 L
    - 筷子 PALITOS CHINOS; 2490; 10 u, 40 u; 竹制 DE BAMBÚ, 一次性 DESCARTABLES
    - 打火机 ENCENDEDOR; 590; 1 u, 3 u; =, 厨房 PARA COCINA
    - 火柴 FÓSFOROS; 690; 222 u; =
    - 木炭 CARBÓN; 3890; 3 kg, 10 kg; =
  文具
    - 笔记本 CUADERNO; 2890; 1 u; 软皮 TAPA BLANDA, 硬皮 TAPA DURA
    - 圆珠笔 BOLÍGRAFO; 490; 1 u, 4 u; 蓝色 AZUL, 黑色 NEGRO
    - 胶带 CINTA ADHESIVA; 890; 30 m, 50 m; 透明 TRANSPARENTE, 牛皮 DE EMBALAR
  宠物食品
    - 狗粮 ALIMENTO PARA PERROS; 5890; 1.5 kg, 3 kg, 15 kg; 成犬 ADULTOS, 幼犬 CACHORROS, 小型犬 RAZAS PEQUEÑAS
    - 猫粮 ALIMENTO PARA GATOS; 5490; 1 kg, 3 kg; 成年 ADULTOS, 鱼味 PESCADO, 绝育 CASTRADOS
    - 猫砂 PIEDRAS SANITARIAS; 2390; 2 kg, 4 kg; =, 香味 PERFUMADAS
`;
