/** What a recorder makes of a hum that is this loud for half a second each. */
export async function recordVoice(levels: number[]): Promise<Blob> {
  const context = new AudioContext();
  const hum = new OscillatorNode(context, { frequency: 180 });
  const volume = new GainNode(context, { gain: levels[0] });
  const output = new MediaStreamAudioDestinationNode(context);
  hum.connect(volume).connect(output);

  const recorder = new MediaRecorder(output.stream, { mimeType: 'audio/webm;codecs=opus' });
  const parts: Blob[] = [];
  recorder.ondataavailable = ({ data }) => parts.push(data);
  const isRecorded = new Promise((resolve) => {
    recorder.onstop = resolve;
  });
  // Levels are timed from the moment the recorder really runs, so its start-up eats nothing of the
  // first one. Three levels change at 0, 0.5 and 1 second, and the hum stops at 1.5.
  recorder.onstart = () => {
    for (const [index, level] of levels.entries()) volume.gain.setValueAtTime(level, context.currentTime + index / 2);
    hum.stop(context.currentTime + levels.length / 2);
  };
  // The end of the hum ends the recording. The last data comes before onstop, so parts is complete
  // after the wait.
  hum.onended = () => recorder.stop();
  hum.start();
  recorder.start();
  await isRecorded;
  void context.close();
  return new Blob(parts, { type: recorder.mimeType });
}
