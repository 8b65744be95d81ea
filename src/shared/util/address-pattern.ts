/**
 * The source of a pattern for an address in a text, after its "https://". A closing parenthesis belongs to the address
 * only when the address also opened it, as in "/wiki/Mercury_(planet)".
 */
export const ADDRESS_REST = /(?:\([^\s<>"'`()[\]]*\)|[^\s<>"'`)\]])+/.source
