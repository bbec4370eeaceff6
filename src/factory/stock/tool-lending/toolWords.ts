/** Name of a tool, or its id if it has no name, such as "工具 #12". */
export const toolName = ({
  product_name,
  product_id,
}: {
  product_name?: string | null
  product_id: number
}) => product_name || `工具 #${product_id}`

/** Date and time without seconds, such as "2026-01-01 08:30"; empty if they are missing. */
export const momentOf = (time?: string | null) => (time ?? '').slice(0, 16).replace('T', ' ')
