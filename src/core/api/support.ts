import { httpClient as http, type WriteOptions } from '../http/client'
import type { Feedback } from '../model/support'

/** Sends feedback to the platform's operators, also from signed-out users. */
export const submitFeedback = (body: Feedback, options?: WriteOptions) =>
  http.post<unknown>('/independent/feedback', body, options)

/** Sends feedback as a numbered support ticket; only for signed-in users. */
export const submitFeedbackTicket = (body: Feedback, options?: WriteOptions) =>
  http.post<unknown>('/independent/feedback/ticket', body, options)
