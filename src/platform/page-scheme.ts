/**
 * The scheme of the application's own pages, on every host. Pages loaded from "file:" could read every file of the
 * computer.
 */
export const PAGE_SCHEME = 'jarn-app'

const ROOT = `${PAGE_SCHEME}://pages/`

/** The address of a page by its file name ("island.html"). */
export const pageAddress = (file: string): string => ROOT + encodeURI(file)

export const isPageAddress = (address: string): boolean => address.startsWith(ROOT)
