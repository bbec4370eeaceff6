/** Icons for categories. Some include U+FE0F, without which they aren't shown in colour. */
export const ICONS = (
  '🍔 🍜 ☕ 🍰 🍺 🍕 🥗 🍱 🚗 🚌 🚇 ✈\uFE0F 🚲 🚕 🏍\uFE0F ⛽ 🛒 👔 👗 👟 💄 👜 👒 💍 🏠 💡 🔧 🛏\uFE0F 🪴 🏡 🔑 🛁 ' +
  '💊 🏥 💉 🩺 🏃 🧘 💪 🛡\uFE0F 📚 🎓 📝 💻 📱 🎮 🎬 🎵 🐱 🐶 🌿 💐 🎁 🧧 💰 💳 📦 ⭐ ❤\uFE0F 🎯 📌 🔔 💼 📋'
).split(' ')

/** Colours for categories. They are stored as written, so that variables follow the theme. */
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
