import { httpClient as http, type WriteOptions } from '../http/client'
import type { Feedback } from '../model/support'

/** What people write to the operators. */
export const submitFeedback = (body: Feedback, options?: WriteOptions) =>
  http.post<unknown>('/independent/feedback', body, options)

/** The same as a ticket with a number, for whoever is signed in. */
export const submitFeedbackTicket = (body: Feedback, options?: WriteOptions) =>
  http.post<unknown>('/independent/feedback/ticket', body, options)
