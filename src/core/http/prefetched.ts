/** What the host page asked of the service while the application was still loading. */
interface Question {
  headers: Record<string, string>
  answer: Promise<Response>
  /** Ends the request. */
  patience: AbortController
  askedAt: number
}

/** Older ones may lack what happened since. */
const GOOD_FOR_MS = 10_000

const questions = () => (window as { askedAhead?: Record<string, Question> }).askedAhead

/** The very same question, if the host page has asked it: each is taken once. */
export function takePrefetched(address: string, headers: Headers): Question | undefined {
  const question = questions()?.[address]
  if (!question) return undefined
  delete questions()![address]
  const isSame =
    [...headers].length === Object.keys(question.headers).length &&
    Object.entries(question.headers).every(([name, value]) => headers.get(name) === value)
  if (isSame && Date.now() - question.askedAt < GOOD_FOR_MS) return question
  question.patience.abort()
  return undefined
}

/** Something is being written: the answers may lack it. What nobody takes must not hold the line either. */
export function dropPrefetched() {
  for (const { patience } of Object.values(questions() ?? {})) patience.abort()
  delete (window as { askedAhead?: unknown }).askedAhead
}
