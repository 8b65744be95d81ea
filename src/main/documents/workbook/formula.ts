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
/** The file format is older than these, so Excel shows "#NAME?" unless they are stored with a prefix. */
const NEWER_FUNCTION = /"[^"]*"|\b(?:CONCAT|DAYS|IFNA|IFS|MAXIFS|MINIFS|SWITCH|TEXTJOIN|XLOOKUP)(?=\()/gi
/** Excel's own limits. */
const FORMULA_MAX_CHARS = 8192
const NESTING_MAX = 64

const CELL = String.raw`\$?[A-Z]{1,3}\$?\d+`
const COLUMN_OR_ROW = String.raw`\$?(?:[A-Z]{1,3}|\d+)`
const OPERAND = String.raw`(?:${COLUMN_OR_ROW}:${COLUMN_OR_ROW}(?![\w$])|${CELL}(?::${CELL})?|\d+(?:\.\d*)?(?:E[-+]?\d+)?|\.\d+|TRUE|FALSE)`
const TERM = `[-+]*${OPERAND}%*`
const EXPRESSION = `${TERM}(?:(?:<>|[<>]=|[-+*/^&<>=])${TERM})*`
const INNERMOST_CALL = new RegExp(
  String.raw`(?<![\w.$])(?:([A-Z][A-Z\d]*)\((?:${EXPRESSION})?(?:,(?:${EXPRESSION})?)*\)|\(${EXPRESSION}\))(?![\w.$(])`,
  'gi',
)
const WHOLE = new RegExp(`^=${EXPRESSION}$`, 'i')
const SPACE_AT_OPERATOR = /\s+(?=[-+*/^&<>=,)%]|$)|(?<=[-+*/^&<>=,(])\s+/g

/**
 * The formula as the file stores it; null for a text that is none. Excel reports the whole file as damaged when a
 * formula is malformed. The text may come from a web page, so one that reaches outside the sheet is none either.
 */
export function sheetFormula(value: string): string | null {
  if (!value.startsWith('=') || value.length > FORMULA_MAX_CHARS) return null
  let code = value.replace(/"[^"]*"/g, '0').replace(SPACE_AT_OPERATOR, '')
  for (let level = 0; level < NESTING_MAX; level++)
    code = code.replace(INNERMOST_CALL, (call, name?: string) =>
      !name || SHEET_FUNCTIONS.has(name.toUpperCase()) ? 'A1' : call,
    )
  if (!WHOLE.test(code)) return null
  return value
    .slice(1)
    .replace(NEWER_FUNCTION, (found) => (found.startsWith('"') ? found : `_xlfn.${found.toUpperCase()}`))
}
