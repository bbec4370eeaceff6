/** What a category can look like. Some signs need the mark behind them to show in colour. */
export const ICONS = (
  '🍔 🍜 ☕ 🍰 🍺 🍕 🥗 🍱 🚗 🚌 🚇 ✈\uFE0F 🚲 🚕 🏍\uFE0F ⛽ 🛒 👔 👗 👟 💄 👜 👒 💍 🏠 💡 🔧 🛏\uFE0F 🪴 🏡 🔑 🛁 ' +
  '💊 🏥 💉 🩺 🏃 🧘 💪 🛡\uFE0F 📚 🎓 📝 💻 📱 🎮 🎬 🎵 🐱 🐶 🌿 💐 🎁 🧧 💰 💳 📦 ⭐ ❤\uFE0F 🎯 📌 🔔 💼 📋'
).split(' ')

/** Stored as written: the names follow the theme. */
export const COLORS = [
  'var(--primary)',
  'var(--red)',
  'var(--green)',
  'var(--orange)',
  'var(--purple)',
  'var(--card-pink)',
  '#06b6d4',
  '#84cc16',
  '#f97316',
  'var(--indigo-light)',
]
