/*
 * Writes known texts in a given encoding with iconv and checks what the module makes of the bytes
 * alone. The first table goes through decodeText, which must give back the very same text for a
 * system language, whether the file comes from such a system, comes from elsewhere or names its
 * encoding. The second goes through exactText and then encodeInto, which must either give bytes
 * for an addition or refuse with null. Line ends, length and the share of ASCII differ between the
 * texts because the recognition depends on them.
 */
import iconv from 'iconv-lite'
import { expect, it } from 'vitest'
import { decodeText, encodeInto, exactText } from './encoding.ts'

/** An export of customers, most of which is mail addresses and links. */
const exported = (count: number, ...cells: string[]) =>
  rows(
    ...Array.from({ length: count }, (_, i) =>
      [cells[i % cells.length], i, `customer${i}@example.com`, `https://www.example.com/orders/${i}`].join(
        ';',
      ),
    ),
  )

/**
 * Ends each line, the last one too, with a carriage return and a line feed. The recognition takes
 * this pair as a hint of Windows, so a bare line feed would test other branches.
 */
const rows = (...lines: string[]) => `${lines.join('\r\n')}\r\n`

// A text must fit its encoding, or iconv puts another character in and the comparison fails. The
// 200 lines with Москва and the like hold 1440 letters outside ASCII, more than MANY, so the
// language alone doesn't decide there. The cs-CZ table has 3000 lines of 28 bytes before its first
// such letter, so its sample starts at byte 81,920.
it.each([
  // system, encoding, text
  ['zh-CN', 'gb18030', rows('鞋子,鞋子,打印机', '面包,北京,61960')],
  ['zh-CN', 'gb18030', rows('Name,ID,Total', '医院,手机,62661')],
  ['ja-JP', 'shift_jis', rows('Date,Name,Price', '東京,学費,15837', '備考,商品,37976')],
  ['ja-JP', 'shift_jis', rows(...Array(150).fill('東京都,Item,paid'))],
  ['ja-JP', 'gb18030', rows(...Array(150).fill('北京市,上海,发票'))],
  ['pl-PL', 'windows-1250', rows('Cena;Jabłka;Luty', 'Razem;Kwota;51750')],
  ['pl-PL', 'windows-1250', rows('Żory;Kraków', 'Kamiński;Zając', 'Koszty;Częstochowa', 'Müller;72')],
  ['pl-PL', 'iso-8859-2', rows('Żory;Kraków', 'Kamiński;Zając', 'Koszty;Częstochowa', 'Müller;72')],
  ['hu-HU', 'windows-1250', rows('Név,Város,Körte', 'Kenyér,Január,33901', 'Győr,Alma,5097')],
  ['lt-LT', 'windows-1257', rows('Kaunas,Kaunas,Iš', 'Miestas,Nuoma,41813')],
  ['lv-LV', 'windows-1257', rows('Bērziņš;Āboli;Īre', 'Piens;Pilsēta;12431')],
  ['th-TH', 'windows-874', rows('Date;Total;Price', 'เชียงใหม่;ชื่อ;79691')],
  ['it-IT', 'windows-1252', rows('Stipendio,Più', 'Città,Città')],
  ['pt-BR', 'windows-1252', rows('Aluguel;Valor', 'Valor;Pão')],
  ['da-DK', 'windows-1252', rows('Mælk;By', 'Navn;Navn')],
  // Files from elsewhere
  ['da-DK', 'windows-1251', rows('Имя;Город;Сумма', 'Иванов;Казань;5000')],
  ['pl-PL', 'windows-1251', rows('Имя;Город;Сумма', 'Иванов;Казань;5000')],
  ['pl-PL', 'windows-1252', rows('Prénom;Ville;Reçu', 'Hélène Lefèvre;Besançon;12')],
  ['ru-RU', 'windows-1252', rows('Name;Stadt;Größe', 'Müller;Köln;12', 'Jäger;München;9')],
  ['zh-CN', 'windows-1252', rows('Name;Stadt;Größe', 'Müller;Köln;12', 'Jäger;München;9')],
  ['zh-CN', 'euc-kr', rows(...Array.from({ length: 60 }, () => '김철수;서울;월세;전기세'))],
  ['de-DE', 'windows-1252', rows('Straße;Größe', 'Königsweg;12')],
  ['es-ES', 'macintosh', 'Señor Ibáñez:\r¿Podría enviarnos el contrato mañana?\r'],
  ['ru-RU', 'windows-1251', 'Имя;Город\rИванов;Казань\r'],
  ['en-US', 'windows-1251', rows('Имя;Город;Сумма', 'Иванов;Казань;5000', 'Петров;Москва;700')],
  ['ru-RU', 'windows-1251', exported(200, 'Москва', 'Казань', 'Челябинск', 'Очки', 'Новосибирск')],
  ['uk-UA', 'windows-1251', exported(200, 'Київ', 'Львів', 'Чернігів', 'Їжак', 'Запоріжжя')],
  ['el-GR', 'windows-1253', exported(200, 'Αθήνα', 'Θεσσαλονίκη', 'Πάτρα', 'Άγιος', 'Ιωάννινα')],
  ['he-IL', 'windows-1255', exported(200, 'ירושלים', 'חיפה', 'אשדוד', 'נתניה', 'שולחן')],
  ['ar-EG', 'windows-1256', exported(200, 'القاهرة', 'الإسكندرية', 'طنطا', 'قميص', 'محمد')],
  ['th-TH', 'windows-874', exported(200, 'กรุงเทพ', 'เชียงใหม่', 'ภูเก็ต', 'นาฬิกา', 'รองเท้า')],
  [
    'en-US',
    'windows-1250',
    exported(200, 'Różnikowej', 'Łąkowa', 'Gdańsk', 'Świętej', 'Wrocław', 'Źródlana'),
  ],
  ['cs-CZ', 'windows-1250', rows(...Array(3000).fill('customer;London;a long row'), 'Jiří;Plzeň')],
  ['el-GR', 'iso-8859-7', 'Αγαπητέ Νίκο, με αγάπη, Άννα'],
  ['ru-RU', 'windows-1252', 'Milk;1,50 €'],
  ['el-GR', 'windows-1252', '• Bread – 2.50'],
  ['ru-RU', 'windows-1252', '20 °C'],
  ['zh-CN', 'gb18030', rows('iPhone手机,北京', '手机壳,上海')],
  ['zh-CN', 'gb18030', rows('LED灯;USB线', 'T恤;SIM卡', 'B型血;用户ID')],
  ['en-US', 'cp866', 'Дорогая Анна,\nспасибо за письмо. Мы приедем в субботу утренним поездом.\nТвой Петр\n'],
  // Without spaces, as in keys and pictures
  ['en-US', 'windows-1252', `Größe ${'a'.repeat(40_000)}`],
  ['zh-CN', 'windows-1252', `Größe ${'a'.repeat(40_000)}`],
  // Files that name their encoding
  ['en-US', 'windows-1250', '<?xml version="1.0" encoding="windows-1250"?><a>Łoś</a>'],
  ['en-US', 'koi8-r', '<html><meta http-equiv="Content-Type" content="text/html; charset=koi8-r"><p>Чай</p>'],
  ['en-US', 'iso-8859-7', '<meta charset="iso-8859-7"><p>Άννα</p>'],
  ['en-US', 'utf-8', '<meta charset="windows-1251"><p>Чай</p>'],
  ['ru-RU', 'windows-1251', '<meta charset="iso-8859-1"><p>Погода в Москве и Казани</p>'],
  ['de-DE', 'windows-1252', '<?xml version="1.0" encoding="utf-8"?><a>Größe</a>'],
  ['de-DE', 'windows-1252', '<meta charset="base64"><a>Größe</a>'],
])('reads on a system in %s a table in %s', (language, encoding, text) => {
  expect(decodeText(Buffer.from(iconv.encode(text, encoding)), { language })).toBe(text)
})

/**
 * Without an Ά, its bytes are the same in both Greek encodings, so the byte for a new Ά is unclear
 * unless the line ends point to Windows.
 */
const GREEK = 'Αγαπητή Μαρία, ευχαριστώ για το γράμμα σου.'
/**
 * Its accented letters have the same bytes in windows-1250 and iso-8859-2, but the š of Tomáš has
 * not.
 */
const HUNGARIAN = 'Kedves Zoltán! Köszönöm a levelet, jövő héten érkezünk.'

it.each([
  // encoding, text, addition, result
  ['iso-8859-7', `${GREEK}\n`, 'Άννα', 'refuses'],
  ['iso-8859-7', `${GREEK}\n`, 'Νίκος', 'writes'],
  ['iso-8859-7', `${GREEK} Άννα\n`, 'Άρης', 'writes'],
  ['windows-1253', `${GREEK}\r\n`, 'Άννα', 'writes'],
  ['iso-8859-2', `${HUNGARIAN}\n`, 'Tomáš', 'refuses'],
  ['windows-1250', `${HUNGARIAN}\n`, 'György, 5 €', 'writes'],
  ['windows-1250', `${HUNGARIAN}\r\n`, 'Tomáš', 'writes'],
  ['windows-1252', 'Käse\nBrötchen\n', 'Milk 1,50 €', 'writes'],
])('to a text in %s, %j, adds %j: %s', (encoding, text, addition, result) => {
  // No language is passed, so the locale of the machine that runs the test counts.
  const before = exactText(Buffer.from(iconv.encode(text, encoding)))!
  const bytes = encodeInto(before, addition)
  // Decoding with the table's encoding, not the one that was found, proves that the bytes are
  // right for the file. A refusal stays null.
  expect(bytes && iconv.decode(bytes, encoding)).toBe(result === 'writes' ? addition : null)
})
