/** The permission that a setup page is opened for: "perm=" in the fragment of its address. */
export const permissionIn = (fragment: string): string | undefined => /^#?perm=(\w+)$/.exec(fragment)?.[1]
