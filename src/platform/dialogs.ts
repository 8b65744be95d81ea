export interface MessageBox {
  type: 'info' | 'warning' | 'question' | 'error'
  message: string
  detail?: string
  buttons: string[]
  /** Indexes into `buttons`: what Return presses and what closing the box answers. */
  defaultButton?: number
  cancelButton?: number
}

export interface Dialogs {
  /** The index of the button that was pressed. */
  showMessage(box: MessageBox): Promise<number>
}
