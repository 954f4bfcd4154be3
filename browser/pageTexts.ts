// What the page itself says, before the app and its catalogues are loaded or in their place.
const TEXTS = {
  en: {
    elsewhereTitle: 'Tolvo is open elsewhere',
    elsewhere: 'Only one window at a time can show your days.',
    useHere: 'Use it here',
    notStored: 'Your changes cannot be saved. Free some space on this device and keep this page open.',
    failedTitle: 'Tolvo cannot start',
    retry: 'Try again',
    insecure: 'Open Tolvo at an address that starts with https, or at localhost.',
  },
  lt: {
    elsewhereTitle: 'Tolvo veikia kitame lange',
    elsewhere: 'Jūsų dienas vienu metu gali rodyti tik vienas langas.',
    useHere: 'Naudoti čia',
    notStored: 'Jūsų pakeitimų nepavyksta įrašyti. Atlaisvinkite vietos įrenginyje ir palikite šį puslapį atvertą.',
    failedTitle: 'Tolvo nepavyko paleisti',
    retry: 'Bandyti dar kartą',
    insecure: 'Atverkite Tolvo adresu, kuris prasideda „https“, arba per „localhost“.',
  },
};

export const pageTexts = /^lt\b/i.test(navigator.language) ? TEXTS.lt : TEXTS.en;
