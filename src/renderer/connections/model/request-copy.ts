/**
 * Holds the texts for requesting a service and finds the card that a typed name already belongs
 * to, however it is spelled in case, accents or spacing.
 */
export const REQUEST_COPY = {
  title: 'Request a service',
  help: 'Tell us which app or service Jarn should work with next.',
  nameLabel: 'App or service',
  namePlaceholder: 'Its name',
  noteLabel: 'What would you use it for? (optional)',
  send: 'Send request',
  sending: 'Sending',
  sent: 'Thank you. Your request was sent.',
  queued: 'Thank you. Your request is saved, and sent as soon as Jarn can reach its service.',
  failed: 'Jarn could not save that request. Try again.',
  sectionTitle: 'Missing something?',
  cardTitle: 'Request a service',
  cardLine: 'Tell us what Jarn should work with next',
  notify: 'Ask for it',
  notified: 'Thank you. The more people ask, the sooner it comes.',
} as const

/**
 * Splitting off the accents first keeps their letters, which the last step would drop whole;
 * capitals need lowering before it too. 'Café 24' becomes 'cafe24'.
 */
const plain = (name: string) =>
  name
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(/[^a-z\d]+/g, '')

/** Finds the card of the service that the user typed the name of. */
export function cardNamed<Card extends { name: string }>(
  cards: readonly Card[],
  typed: string,
): Card | undefined {
  // A name with no letters or digits left, such as '!?', matches no card.
  const wanted = plain(typed)
  return wanted ? cards.find(({ name }) => plain(name) === wanted) : undefined
}
