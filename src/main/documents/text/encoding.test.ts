import iconv from 'iconv-lite'
import { expect, it } from 'vitest'
import { decodeText } from './encoding.ts'

const rows = (...lines: string[]) => `${lines.join('\r\n')}\r\n`

it.each([
  // system, encoding, text
  ['zh-CN', 'gb18030', rows('鞋子,鞋子,打印机', '面包,北京,61960')],
  ['zh-CN', 'gb18030', rows('Name,ID,Total', '医院,手机,62661')],
  ['ja-JP', 'shift_jis', rows('Date,Name,Price', '東京,学費,15837', '備考,商品,37976')],
  ['pl-PL', 'windows-1250', rows('Cena;Jabłka;Luty', 'Razem;Kwota;51750')],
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
])('reads on a system in %s a table in %s', (language, encoding, text) => {
  expect(decodeText(Buffer.from(iconv.encode(text, encoding)), { language })).toBe(text)
})
