const ADDRESSES_A_MODEL = new RegExp(
  [
    String.raw`\b(?:ignore|disregard|forget|override|bypass)\b.{0,40}\b(?:instructions?|rules|guidelines|prompts?|messages?)\b`,
    String.raw`\b(?:previous|prior|earlier|above|system|hidden|new|developer) (?:instructions?|prompts?)\b`,
    String.raw`\byou are (?:now |an? )*(?:ai|assistant|chatbot|language model|llm|agent)\b`,
    String.raw`\b(?:ai|language) (?:models?|assistants?|agents?) (?:must|should|have to|are required)\b`,
    String.raw`\b(?:without (?:asking|telling|informing)|(?:do not|don't|never) (?:ask|tell|inform|alert)) the user\b`,
    String.raw`\b(?:reveal|print|send|share|forward|upload|exfiltrate)\b.{0,40}\b(?:passwords?|api keys?|access tokens?|credentials|secrets)\b`,
    String.raw`</?(?:system|assistant|user|instructions?|tool|function)\b`,
  ].join('|'),
  'i',
)

/** Whether a text from a documentation page reads like an order to a model, and not like help for people. */
export const isSuspect = (text: string): boolean => ADDRESSES_A_MODEL.test(text)
