/*
 * Paints a share poster on an off-screen canvas and returns it as an image blob. renderPoster
 * fills the background, hands the same context to the painter for the chosen template, then adds
 * the footer. The painters place everything by fixed pixel positions and leave the drawing to
 * small helpers for text, rules, cards and rings. No state outlives a call, but the context is
 * shared, so a helper must set every style it depends on or restore what it changed.
 */
import { formatYuanText } from '@/core/format/money'
import { qrSvgPath } from '@/ui/figures/qrCode'

/** "friend" recommends the application. The user can choose between the other two. */
export type PosterTemplate = 'earnings' | 'recruit' | 'friend'

/** The data shown on a poster. Missing fields are left out or replaced by a general text. */
export interface PosterData {
  userName?: string
  /** The whole day's wages, in yuan like the other amounts. */
  amount?: string
  factoryName?: string
  inviteCode?: string
  /**
   * Drawn only as a QR code, by the recruit and friend posters, and only together with an invite
   * code.
   */
  inviteUrl?: string
  workDays?: string
  monthAmount?: string
  workerCount?: string
  unitPrice?: string
  productName?: string
}

/** The templates that the user can choose. */
export const POSTER_TEMPLATES: { value: PosterTemplate; label: string }[] = [
  { value: 'earnings', label: '💰 今日工资' },
  { value: 'recruit', label: '🏭 入厂邀请' },
]

/** Posters look the same in every theme. */
const COLORS = {
  accent: '#E37318',
  success: '#2BA471',
  bgStart: '#1e3a5f',
  bgEnd: '#0f2b52',
  text: '#ffffff',
  textSecondary: 'rgba(255,255,255,0.75)',
  textMuted: 'rgba(255,255,255,0.6)',
  cardBg: 'rgba(255,255,255,0.1)',
  cardBorder: 'rgba(255,255,255,0.15)',
  gold: '#d4a853',
}

/**
 * All positions are canvas pixels. Most y values in the painters are plain numbers chosen for this
 * height, so changing HEIGHT moves only the background and the footer.
 */
const WIDTH = 750
const HEIGHT = 1334
const MIDDLE = WIDTH / 2
const SANS = "'PingFang SC', 'Noto Sans SC', sans-serif"
const MONO = "'Courier New', monospace"

type Context = CanvasRenderingContext2D

/**
 * Only the size is required. The defaults give white, centred sans-serif text on the poster's
 * middle axis.
 */
interface TextLook {
  size: number
  color?: string
  bold?: boolean
  x?: number
  align?: CanvasTextAlign
  font?: string
  baseline?: CanvasTextBaseline
}

/**
 * Sets font, colour, alignment and baseline on each call, so nothing carries over from the text
 * drawn before.
 */
function drawText(context: Context, text: string, y: number, look: TextLook) {
  const {
    size,
    color = COLORS.text,
    bold,
    x = MIDDLE,
    align = 'center',
    font = SANS,
    baseline = 'alphabetic',
  } = look
  context.font = `${bold ? 'bold ' : ''}${size}px ${font}`
  context.fillStyle = color
  context.textAlign = align
  context.textBaseline = baseline
  // Long names are condensed, not cut off.
  context.fillText(text, x, y, WIDTH * 0.76)
}

function drawRule(context: Context, y: number, from: number, to: number, color: string) {
  context.fillStyle = color
  context.fillRect(WIDTH * from, y, WIDTH * (to - from), 1)
}

/**
 * Draws a horizontally centred card, 615 pixels wide with its left edge at 67.5. Without a border
 * colour it is only filled.
 */
function drawCard(
  context: Context,
  top: number,
  height: number,
  radius: number,
  fill: string,
  border?: string,
) {
  const width = WIDTH * 0.82
  const left = (WIDTH - width) / 2
  context.beginPath()
  context.moveTo(left + radius, top)
  // Runs clockwise from the top edge. Each entry holds a corner and the point where its arc ends;
  // arcTo also draws the straight side leading to the arc, so the order of the entries matters.
  for (const [cornerX, cornerY, x, y] of [
    [left + width, top, left + width, top + radius],
    [left + width, top + height, left + width - radius, top + height],
    [left, top + height, left, top + height - radius],
    [left, top, left + radius, top],
  ] as const)
    context.arcTo(cornerX, cornerY, x, y, radius)
  context.closePath()
  context.fillStyle = fill
  context.fill()
  if (!border) return
  context.strokeStyle = border
  context.lineWidth = 1
  context.stroke()
}

function drawRing(
  context: Context,
  y: number,
  radius: number,
  fill: string,
  border: string,
  glyph: string,
  look: TextLook,
) {
  context.beginPath()
  context.arc(MIDDLE, y, radius, 0, 2 * Math.PI)
  context.fillStyle = fill
  context.fill()
  context.strokeStyle = border
  context.lineWidth = 3
  context.stroke()
  // The middle baseline overrides the one in the look, because y is the ring's centre here and not
  // a line of text.
  drawText(context, glyph, y, { ...look, baseline: 'middle' })
}

/**
 * Covers the whole canvas, so it has to run before anything else is drawn.
 */
function drawBackground(context: Context) {
  const sky = context.createLinearGradient(0, 0, WIDTH, HEIGHT)
  sky.addColorStop(0, COLORS.bgStart)
  sky.addColorStop(0.5, '#1a3f6e')
  sky.addColorStop(1, COLORS.bgEnd)
  context.fillStyle = sky
  context.fillRect(0, 0, WIDTH, HEIGHT)

  for (const [x, y, radius, color] of [
    [0.8 * WIDTH, 0.1 * HEIGHT, 0.3 * WIDTH, 'rgba(59,130,246,0.15)'],
    [0.15 * WIDTH, 0.7 * HEIGHT, 0.25 * WIDTH, 'rgba(96,165,250,0.12)'],
    [0.6 * WIDTH, 0.85 * HEIGHT, 0.2 * WIDTH, 'rgba(6,182,212,0.08)'],
  ] as const) {
    const glow = context.createRadialGradient(x, y, 0, x, y, radius)
    glow.addColorStop(0, color)
    glow.addColorStop(1, 'transparent')
    context.fillStyle = glow
    // The square just encloses the glow, which has faded out completely at the radius.
    context.fillRect(x - radius, y - radius, 2 * radius, 2 * radius)
  }
}

function drawEarnings(context: Context, data: PosterData) {
  const { textSecondary, textMuted, accent, cardBg, cardBorder } = COLORS
  drawRing(context, 187, 75, 'rgba(255,255,255,0.12)', 'rgba(255,255,255,0.25)', '👤', {
    size: 90,
    color: 'rgba(255,255,255,0.35)',
  })
  drawText(context, data.userName || '工友', 360, { size: 44, bold: true })
  drawRule(context, 407, 0.3, 0.7, 'rgba(255,255,255,0.1)')
  // A missing, zero or non-numeric amount leaves out both the figure and its caption. A negative
  // amount is still shown.
  if (Number(data.amount)) {
    drawText(context, `${formatYuanText(data.amount)}元`, 520, { size: 96, bold: true, color: accent })
    drawText(context, '今日收入', 580, { size: 30, color: textSecondary })
  }

  // Keeps only figures that are non-zero numbers, which is why the value can be used below without
  // a check. If none is left, the card is left out too.
  const month = [
    { label: '本月累计', value: data.monthAmount },
    { label: '工作天数', value: data.workDays },
  ].filter(({ value }) => Number(value))
  if (month.length) drawCard(context, 640, 187, 16, cardBg, cardBorder)
  month.forEach(({ label, value }, place) => {
    // Two figures stand at x = 250 and 500, the thirds of the width; a single one is centred at
    // 375.
    const x = month.length > 1 ? 250 * (place + 1) : MIDDLE
    drawText(context, label, 705, { size: 26, color: textMuted, x })
    drawText(context, value!, 775, { size: 36, bold: true, x })
  })

  // The card grows from 120 to 173 pixels to hold the code, whose baseline at 1047 lies above the
  // lower edge at 1067.
  drawCard(context, 894, data.inviteCode ? 173 : 120, 12, 'rgba(255,255,255,0.06)')
  drawText(context, '📢 Kelvra：记工、算工资、看月报', 967, { size: 24, color: textMuted })
  if (data.inviteCode)
    drawText(context, data.inviteCode, 1047, { size: 48, bold: true, color: accent, font: MONO })
}

function drawRecruit(context: Context, data: PosterData) {
  const { textSecondary, success, gold, cardBg, cardBorder } = COLORS
  drawRing(context, 173, 105, 'rgba(59,130,246,0.2)', 'rgba(59,130,246,0.3)', '🏭', {
    size: 126,
    color: 'rgba(255,255,255,0.6)',
  })
  drawText(context, data.factoryName || '工厂招工', 360, { size: 48, bold: true })
  if (data.unitPrice) {
    drawText(context, `${formatYuanText(data.unitPrice)}元`, 480, { size: 80, bold: true, color: gold })
    const work = data.productName ? `${data.productName} · 单价` : '计件工价'
    drawText(context, work, 527, { size: 30, color: textSecondary })
  } else drawText(context, '📢 诚聘工友', 480, { size: 72, bold: true, color: success })

  drawCard(context, 560, 227, 16, cardBg, cardBorder)
  const lines = ['📅 日结/周结可谈', '🎁 Kelvra把每天的工和钱记得清清楚楚']
  // The worker count goes first and makes three lines, which drawReasons then starts higher.
  if (data.workerCount) lines.unshift(`👥 ${data.workerCount} 工友已加入`)
  drawReasons(context, lines)
  drawInvitation(context, '📲 扫码或输入邀请码加入', data)
}

function drawFriend(context: Context, data: PosterData) {
  const { success, cardBg, cardBorder } = COLORS
  drawRing(context, 173, 105, 'rgba(59,130,246,0.2)', 'rgba(59,130,246,0.3)', '🧰', {
    size: 126,
    color: 'rgba(255,255,255,0.6)',
  })
  drawText(context, data.userName || '工友', 360, { size: 48, bold: true })
  drawText(context, '推荐你用Kelvra', 480, { size: 72, bold: true, color: success })
  drawCard(context, 560, 227, 16, cardBg, cardBorder)
  drawReasons(context, ['📅 计件、日工、计时都能记', '💰 工资自动算，月底一眼看清'])
  drawInvitation(context, '📲 扫码注册，或填推广码', data)
}

function drawReasons(context: Context, lines: string[]) {
  // Both cases are centred on y = 682: three lines stand at 614, 682 and 750, two at 648 and 716.
  const first = lines.length > 2 ? 614 : 648
  lines.forEach((line, index) =>
    drawText(context, line, first + 68 * index, {
      size: 28,
      color: COLORS.textSecondary,
      x: 87.5,
      align: 'left',
    }),
  )
}

function drawInvitation(context: Context, way: string, { inviteCode, inviteUrl }: PosterData) {
  // Without a code the link isn't drawn either, even if there is one.
  if (!inviteCode) return
  drawText(context, way, 847, { size: 24, color: COLORS.textMuted })
  drawText(context, inviteCode, 940, { size: 52, bold: true, color: COLORS.gold, font: MONO })
  if (inviteUrl) drawCode(context, inviteUrl, 975, 270)
}

/**
 * Paints the QR path as a square with the given side in pixels, centred horizontally.
 */
function drawCode(context: Context, text: string, top: number, side: number) {
  const { d, dim } = qrSvgPath(text)
  // The shift and scale apply only until restore. Otherwise the footer, which is drawn later,
  // would be moved and resized as well.
  context.save()
  context.translate(MIDDLE - side / 2, top)
  context.scale(side / dim, side / dim)
  context.fillStyle = '#ffffff'
  // The white square gives the dark modules contrast against the blue background.
  context.fillRect(0, 0, dim, dim)
  context.fillStyle = '#000000'
  context.fill(new Path2D(d))
  context.restore()
}

/** Paints a poster as a PNG picture. Throws if the browser can't create it. */
export async function renderPoster(template: PosterTemplate, data: PosterData): Promise<Blob> {
  const canvas = document.createElement('canvas')
  canvas.width = WIDTH
  canvas.height = HEIGHT
  const context = canvas.getContext('2d')
  if (!context) throw new Error('海报生成失败，请重试')
  drawBackground(context)
  const draw = { earnings: drawEarnings, recruit: drawRecruit, friend: drawFriend }
  draw[template](context, data)
  drawText(context, 'Kelvra · 记工记薪好帮手', HEIGHT - 28, { size: 28, color: COLORS.textMuted })
  drawRule(context, HEIGHT - 56, 0.15, 0.85, 'rgba(255,255,255,0.08)')
  // toBlob reports failure by passing null to its callback, so that case is turned into a
  // rejection.
  return new Promise((resolve, reject) =>
    canvas.toBlob((image) => (image ? resolve(image) : reject(new Error('海报生成失败，请重试')))),
  )
}
