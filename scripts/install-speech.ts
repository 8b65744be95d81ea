// Run by the practice world when it first has to speak or listen.
import { ensureSpeech } from './prepare.ts'

ensureSpeech()
