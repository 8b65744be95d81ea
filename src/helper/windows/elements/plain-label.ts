/** Removes the sign that marks the key of a label: "&Save" is shown as "Save" with a line below the S. */
export const plainLabel = (text: string): string => text.replace(/&(.)/g, '$1')
