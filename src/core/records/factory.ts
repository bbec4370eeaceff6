/** The factory's switches ("1" is on) and choices, as one flat record. */
export type FactoryConfig = Partial<Record<string, string | number | boolean>>
