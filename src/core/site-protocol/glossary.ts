/** The id that stands for all categories. */
export const GLOSSARY_ALL_CATEGORIES = 0;

/** The ways to leaf through a glossary that a teacher can allow. */
export const GLOSSARY_BROWSE_MODES = ['letter', 'cat', 'date', 'author'] as const;

/** What ratings of entries belong to. */
export const GLOSSARY_RATINGS = { COMPONENT: 'mod_glossary', AREA: 'entry' } as const;

/** How a glossary wants its entries to look, as far as it matters here. */
export const GLOSSARY_FORMATS_WITH_AUTHOR = ['fullwithauthor', 'encyclopedia'];
export const GLOSSARY_FORMATS_WITH_DATE = [...GLOSSARY_FORMATS_WITH_AUTHOR, 'fullwithoutauthor'];
