import { LOCAL_ACCESS_SOURCES, type LocalAccessSource } from '../../../../shared/connectors/local-access.ts'
import { accessOffText } from './off-text.ts'

export const MESSAGES_OFF = 'Reading messages is off. Turn on Read my messages in Connections.'

/** The access for want of which a tool failed with this text, if the island can offer it. */
export const missingAccessIn = (failure: string): LocalAccessSource | undefined =>
  LOCAL_ACCESS_SOURCES.find((source) =>
    failure.includes(source === 'messages_read' ? MESSAGES_OFF : accessOffText(source)),
  )
