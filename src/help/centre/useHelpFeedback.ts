/*
 * Holds the fields of the feedback form and sends them. `submitHelpFeedback` hands `useSubmit` the
 * check, the request body, the write key and the call to make. After a save the reply goes through
 * `ticketNumber` to choose the message, and the form is emptied.
 */
import { reactive } from 'vue'
import type { Feedback } from '@/core/model/support'
import { submitFeedback, submitFeedbackTicket } from '@/core/api/support'
import { useUserStore } from '@/core/stores/user'
import { useSubmit } from '@/ui/forms/useSubmit'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { toast } from '@/ui/overlays/toast'
import { ticketNumber } from './ticketNumber'

/**
 * Makes a new object each time. The form changes the object it was given, so a shared one would no
 * longer be empty at the reset.
 */
const emptyForm = () => ({ name: '', phone: '', content: '', rating: 5 })

/**
 * Time plus random characters, so that two messages written in the same millisecond still get
 * different keys. `slice(2)` drops the leading "0." of the random number.
 */
const ticketKey = () => `support-feedback:${Date.now()}:${Math.random().toString(36).slice(2)}`

/**
 * State of the help centre's feedback form. Signed-in users create a ticket with a number, others send a
 * plain message.
 */
export function useHelpFeedback() {
  const user = useUserStore()
  const form = reactive(emptyForm())
  const key = useWriteKey(ticketKey, 'help feedback')
  const { busy, faults, submit } = useSubmit<typeof form>()

  const submitHelpFeedback = () =>
    submit({
      // Only the content is required. An empty text and one of spaces get different messages; for
      // other text the result is `false`, which means no fault.
      wrong: () => ({
        content: form.content ? !form.content.trim() && '请输入反馈内容' : '请填写反馈内容',
      }),
      body: (): Feedback => ({
        nickname: form.name,
        phone: form.phone,
        content: form.content,
        rating: form.rating,
      }),
      key,
      // Reads the login state when sending, so signing in while the form is open still leads to a
      // ticket.
      send: (body, options) => (user.isLoggedIn ? submitFeedbackTicket : submitFeedback)(body, options),
      saved(response) {
        const number = ticketNumber(response)
        toast.info(number ? `反馈已提交，工单编号：${number}` : '感谢您的反馈！')
        // Changes the fields in place, because the page holds this same reactive object.
        Object.assign(form, emptyForm())
      },
      failed: '提交失败，请重试',
    })

  return reactive({ form, faults, busy, submitHelpFeedback })
}
