let audio: AudioContext | undefined;

/** Plays a short high tone after a code was read. */
export function playScanBeep() {
  try {
    audio ??= new AudioContext();
    const start = audio.currentTime;
    const end = start + 0.12;
    const volume = new GainNode(audio, { gain: 0.2 });
    volume.gain.setValueAtTime(0.2, start);
    volume.gain.exponentialRampToValueAtTime(0.0001, end);
    const tone = new OscillatorNode(audio, { type: 'sine', frequency: 1000 });
    tone.connect(volume).connect(audio.destination);
    tone.start(start);
    tone.stop(end);
  } catch {
    // Scanning also works without sound.
  }
}
