let audio: AudioContext | undefined;

/** Plays two low tones, so that a cashier who is not looking at the screen hears that something needs attention. */
export function playRefusal() {
  try {
    audio ??= new AudioContext();
    for (const start of [audio.currentTime, audio.currentTime + 0.16]) {
      const tone = new OscillatorNode(audio, { type: 'square', frequency: 220 });
      tone.connect(new GainNode(audio, { gain: 0.12 })).connect(audio.destination);
      tone.start(start);
      tone.stop(start + 0.12);
    }
  } catch {
    // A till without sound still shows the refusal.
  }
}
