/** Chinese, Japanese and Korean letters. */
const EAST_ASIAN = String.raw`\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af`
/** Quotes, dashes and the punctuation of East Asian sentences. */
const PUNCTUATION = String.raw`“”«»—…\u3000-\u303f\uff01-\uff0f\uff1a-\uff1f`

/**
 * The source of a pattern for an address in a text, after its "https://". A closing parenthesis belongs to the address
 * only when the address also opened it, as in "/wiki/Mercury_(planet)". East Asian sentences go on after the address
 * without a space, so their letters belong to it only at the start of a word, as in "/wiki/東京".
 */
export const ADDRESS_REST = String.raw`(?:\([^\s<>"'\x60()[\]]*\)|(?<!\w)[${EAST_ASIAN}]|[^\s<>"'\x60)\]${PUNCTUATION}${EAST_ASIAN}])+`
