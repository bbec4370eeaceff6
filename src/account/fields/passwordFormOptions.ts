import { accountApi, type SmsPurpose } from '@/core/api/account'
import type { ValidationErrors } from '@/ui/forms/faults'

export interface PasswordEntry {
  phone: string
  code: string
  password: string
  again: string
}

/** Texts, validation and request of a form that sets a password with an SMS code. */
export interface PasswordFormOptions {
  title: string
  action: string
  hint?: string
  phoneLabel?: string
  phonePlaceholder: string
  codePlaceholder?: string
  purpose: SmsPurpose
  phoneWrong: (phone: string) => string | false
  codeFailed?: string
  wrong: (entry: PasswordEntry) => ValidationErrors<PasswordEntry>
  send: typeof accountApi.resetPassword
  done: string
  failed: string
}
