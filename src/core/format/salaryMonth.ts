const calendar = new Intl.DateTimeFormat('sv', {
  timeZone: 'Asia/Shanghai',
  year: 'numeric',
  month: '2-digit',
})

/** "YYYY-MM": the month that is being earned now. It begins in Shanghai, wherever the device is. */
export const currentSalaryMonth = (moment = new Date()) => calendar.format(moment)
