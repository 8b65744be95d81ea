import { cutCharsSafe } from '../../../../../shared/util/cut-text.ts'

const CELL_MAX_CHARS = 32767
/** Leading zeros and more than 15 digits would be lost in a number, so postcodes and card numbers stay text. */
const NUMBER = /^-?(?:0|[1-9]\d{0,14})(?:\.\d+)?$/
const NOT_XML = /[^\t\n\r\u0020-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu

/** These compute from the sheet alone. Others (WEBSERVICE, HYPERLINK, macros) can fetch, open or run something. */
const SHEET_FUNCTIONS = new Set(
  `ABS AND AVERAGE AVERAGEIF AVERAGEIFS CEILING CHOOSE COLUMN COLUMNS CONCAT CONCATENATE CORREL COS COUNT COUNTA
  COUNTBLANK COUNTIF COUNTIFS DATE DATEDIF DATEVALUE DAY DAYS EDATE EOMONTH EXACT EXP FALSE FIND FLOOR FV HLOOKUP
  HOUR IF IFERROR IFNA IFS INDEX INT IPMT IRR ISBLANK ISERROR ISNA ISNUMBER ISTEXT LARGE LEFT LEN LN LOG LOG10 LOOKUP
  LOWER MATCH MAX MAXIFS MEDIAN MID MIN MINIFS MINUTE MOD MODE MONTH MROUND NETWORKDAYS NOT NOW NPER NPV OFFSET OR
  PERCENTILE PI PMT POWER PPMT PRODUCT PROPER PV QUARTILE RAND RANDBETWEEN RANK RATE REPLACE REPT RIGHT ROUND
  ROUNDDOWN ROUNDUP ROW ROWS SEARCH SECOND SIGN SIN SMALL SQRT STDEV SUBSTITUTE SUBTOTAL SUM SUMIF SUMIFS SUMPRODUCT
  SWITCH TAN TEXT TEXTJOIN TIME TODAY TRIM TRUE TRUNC UPPER VALUE VAR VLOOKUP WEEKDAY WEEKNUM WORKDAY XLOOKUP YEAR`.split(
    /\s+/,
  ),
)

const escaped = (text: string) =>
  text.replace(NOT_XML, '').replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')

/** The text may come from a web page, so a formula that reaches outside the sheet is not written as one. */
function isSheetFormula(value: string): boolean {
  const code = value.replace(/"[^"]*"/g, '0')
  if (!/^=[\w\s.,:$%&()+\-*/^<>=]+$/.test(code) || /^==/.test(code)) return false
  return [...code.matchAll(/(?<![\w.])([\w.]+)\s*\(/g)].every(([, name]) =>
    SHEET_FUNCTIONS.has(name!.toUpperCase()),
  )
}

/** A to Z, then AA and so on. */
export const colName = (index: number): string =>
  (index >= 26 ? colName(Math.floor(index / 26) - 1) : '') + String.fromCharCode(65 + (index % 26))

export function cellXml(value: string, ref: string, header: boolean): string {
  if (!value) return ''
  if (!header && NUMBER.test(value)) return `<c r="${ref}"><v>${value}</v></c>`
  if (!header && isSheetFormula(value)) return `<c r="${ref}"><f>${escaped(value.slice(1))}</f></c>`
  const text = escaped(cutCharsSafe(value, CELL_MAX_CHARS))
  return `<c r="${ref}" t="inlineStr"${header ? ' s="1"' : ''}><is><t xml:space="preserve">${text}</t></is></c>`
}
