import { asObject, parseJson, textOr } from '../../util/json.ts'

const REGION_CODE = 'unsupported_country_region_territory'
const REGION_RE = /unsupported_country|(?:country|region|territory)\b.{0,40}\bnot supported/i
const OUT_OF_FUNDS_CODES = ['insufficient_quota', 'billing_hard_limit_reached', 'billing_not_active']
/** How a refusal of the session's model names the field. The transcription has a model of its own. */
const MODEL_FIELDS = ['model', 'session.model']

export interface VendorRefusal {
  /** The vendor's word for the reason, or an empty text. */
  code: string
  detail: string
  /** Set when trying again cannot help before the user changes something. */
  lasting?: 'region' | 'credit' | 'model'
}

/** Reads why the voice service refused a client secret or a connection. */
export function readVendorRefusal(body: string): VendorRefusal {
  const parsed = parseJson(body)
  const error = asObject(asObject(parsed)?.error)
  const code = textOr(error?.code, '') || textOr(error?.type, '')
  const detail = parsed === undefined ? body.slice(0, 200) : textOr(error?.message, '')
  if (REGION_RE.test(`${code} ${detail}`)) return { code: code || REGION_CODE, detail, lasting: 'region' }
  if (OUT_OF_FUNDS_CODES.includes(code)) return { code, detail, lasting: 'credit' }
  const refusesModel = code === 'model_not_found' || MODEL_FIELDS.includes(textOr(error?.param, ''))
  return { code, detail, ...(refusesModel && { lasting: 'model' }) }
}
