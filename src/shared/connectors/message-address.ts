/** Whether a text is a phone number or a mail address, and not a name. */
export const isMessageAddress = (said: string): boolean =>
  said.includes('@') || /^[+(]?\d[\d\s().-]+$/.test(said.trim())
