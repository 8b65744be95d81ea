import { trimEndChars } from '../../../../shared/util/trim-chars.ts'

/** Removes the punctuation that a sentence leaves at the end of an address. */
export const cleanMatchedUrl = (address: string): string => trimEndChars(address.trim(), '.,;:!?*')
