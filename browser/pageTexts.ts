// What the page says in its own name: before the app and its catalogues are loaded, in their place, or about the browser.
const TEXTS = {
  en: {
    elsewhereTitle: 'Tolvo is open elsewhere',
    elsewhere: 'Only one window at a time can show your days.',
    useHere: 'Use it here',
    notStored: 'Your changes cannot be saved. Free some space on this device and keep this page open.',
    failedTitle: 'Tolvo cannot start',
    retry: 'Try again',
    insecure: 'Open Tolvo at an address that starts with https, or at localhost.',
    settingsTitle: 'Browser settings',
    settings: 'What Tolvo may do is set in the browser, behind the icon beside the address.',
  },
  lt: {
    elsewhereTitle: 'Tolvo veikia kitame lange',
    elsewhere: 'Jūsų dienas vienu metu gali rodyti tik vienas langas.',
    useHere: 'Naudoti čia',
    notStored: 'Jūsų pakeitimų nepavyksta įrašyti. Atlaisvinkite vietos įrenginyje ir palikite šį puslapį atvertą.',
    failedTitle: 'Tolvo nepavyko paleisti',
    retry: 'Bandyti dar kartą',
    insecure: 'Atverkite Tolvo adresu, kuris prasideda „https“, arba per „localhost“.',
    settingsTitle: 'Naršyklės nustatymai',
    settings: 'Ką Tolvo gali daryti, nustatoma naršyklėje: spustelėkite ženkliuką šalia adreso.',
  },
};

const textsIn = (language: string) => (/^lt\b/i.test(language) ? TEXTS.lt : TEXTS.en);

export const pageTexts = textsIn(navigator.language);

/** In the app's language, once it runs. */
export const textsNow = () => textsIn(document.documentElement.lang);
