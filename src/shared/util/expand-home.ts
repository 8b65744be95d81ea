/** Replaces a leading "~" by the home folder. */
export const expandHome = (path: string, home: string): string => path.replace(/^~(?=$|[/\\])/, () => home)
