const [WIDTH, HEIGHT] = [640, 480]

/**
 * One frame of uncompressed video for a simulated camera. `shadeAt` gets the pixel's position relative to the
 * centre, and returns a shade from black (0) to white (255).
 */
export function filmOf(shadeAt: (x: number, y: number) => number): Buffer {
  const picture = Buffer.alloc(WIDTH * HEIGHT)
  for (let y = 0; y < HEIGHT; y++)
    for (let x = 0; x < WIDTH; x++) picture[y * WIDTH + x] = shadeAt(x - WIDTH / 2, y - HEIGHT / 2)
  const noColour = Buffer.alloc((WIDTH * HEIGHT) / 2, 128)
  const header = `YUV4MPEG2 W${WIDTH} H${HEIGHT} F10:1 Ip A1:1 C420jpeg\nFRAME\n`
  return Buffer.concat([Buffer.from(header), picture, noColour])
}

/** Browser switches that replace the camera with the video in this file. */
export const cameraShowing = (film: string) => [
  '--use-fake-device-for-media-stream',
  `--use-file-for-fake-video-capture=${film}`,
]
