/*
 * Holds the blog entries and decides who sees which of them. The table is filled for the college
 * catalogue and empty for others. Whoever needs entries for a caller goes through getPosts, which
 * hides drafts of other people; the tag area does so too. Comments on entries are registered at
 * the end and are counted to the site home, not to a course.
 */
import { BLOG_COMMENTS, BLOG_TAG_AREA, type BlogPublishState } from '../../src/core/site-protocol/blog';
import type { Call } from '../kit/call';
import { daysAgo, hoursAgo } from '../kit/clock';
import { defineCommentArea } from '../kit/comments';
import { getPictureUrl } from '../kit/people';
import { defineTable } from '../kit/table';
import { defineTagArea } from '../kit/tags';
import { COURSES, multilang, SITE_HOME_ID } from './courses';
import { fullName, STUDENT_ID, TEACHER_ID } from './people';

export interface BlogPost {
    id: number;
    user: number;
    /** 0 for entries about no course. */
    course: number;
    /** 0 for entries about no activity. */
    module: number;
    subject: string;
    /** HTML */
    summary: string;
    /**
     * With "draft", only the author gets the entry from getPosts.
     */
    state: BlogPublishState;
    created: number;
    tags: string[];
    /** Where it was published first. */
    origin?: string;
}

/**
 * Used in turn by the morning walks: the sixth walk is at the north pond again.
 */
const WALKS = ['the north pond', 'the old lock', 'the railway bridge', 'the reed beds', 'the allotments'];

/**
 * The walks have ids 1 to 14 and authors 4 to 12, starting over at 4 with the tenth. Walk 1 is 40
 * days old and walk 14 is 27 days old, so a higher id is a newer walk. Every third one, beginning
 * with the first, also has the tag for field work.
 */
export const blogPosts = defineTable<BlogPost>('blog_post', ({ settings }) =>
    settings.catalogue === 'college'
        ? [
              // More than one page, and few of them by the student.
              ...Array.from({ length: 14 }, (_, index) =>
                  post(index + 1, 4 + (index % 9), {
                      subject: `Morning walk ${index + 1}: ${WALKS[index % WALKS.length]}`,
                      summary: `<p>${index + 3} kinds of birds, and ${index % 2 ? 'rain' : 'sun'} at the end.</p>`,
                      created: daysAgo(40 - index),
                      tags: index % 3 ? ['Birds'] : ['Birds', 'Field work'],
                  }),
              ),
              post(15, STUDENT_ID, {
                  subject: 'Why I count ducks',
                  summary: `<p>It began with one duck &amp; a <em>cold</em> bench.</p><p>${'Then there were more of them, and the bench got warmer. '.repeat(14)}</p>`,
                  created: daysAgo(6),
                  tags: ['Birds', 'Ecology'],
              }),
              post(16, STUDENT_ID, {
                  subject: 'Draft: questions for the field day',
                  summary: '<ul><li>Who brings the telescope?</li><li>Which boots?</li></ul>',
                  state: 'draft',
                  created: daysAgo(2),
              }),
              post(17, TEACHER_ID, {
                  subject: multilang('Reading for the <b>field day</b>', 'Lektüre für den Feldtag'),
                  summary: '<p>Two short texts. Bring a pencil.</p>',
                  course: COURSES.wetlands,
                  created: hoursAgo(9),
                  tags: ['Field work'],
                  origin: 'https://marsh-notes.example/field-day',
              }),
          ]
        : [],
);

/**
 * The given values are spread last and win over the defaults: entry 16 turns "site" into "draft",
 * and entry 17 replaces course 0.
 */
function post(id: number, user: number, values: Pick<BlogPost, 'subject' | 'summary'> & Partial<BlogPost>): BlogPost {
    return { id, user, course: 0, module: 0, state: 'site', created: daysAgo(1), tags: [], ...values };
}

/** The entries that the caller may see, the newest first. */
export function getPosts({ site, user }: Call): BlogPost[] {
    // The filter makes a new array, so sorting it leaves the rows of the table in their order.
    // Entries of the same second are put in order by id, the higher one first, which keeps pages
    // of the list stable.
    return site
        .rows(blogPosts)
        .all.filter(({ state, user: author }) => state !== 'draft' || author === user.id)
        .sort((a, b) => b.created - a.created || b.id - a.id);
}

// Built from getPosts for the present caller, so a tag never leads to somebody else's draft. The
// result may therefore differ from one user to the next.
defineTagArea(BLOG_TAG_AREA, call =>
    getPosts(call).map(({ id, user, subject, tags }) => {
        const { site } = call;
        const author = site.users.get(user);

        return {
            tags,
            name: subject,
            url: `${site.url}/blog/index.php?entryid=${id}`,
            details: fullName(author),
            author: { url: `${site.url}/user/view.php?id=${user}`, picture: getPictureUrl(site, author) },
        };
    }),
);

// The itemid of a comment is the id of a blog entry: 15 is the one about counting ducks. Its
// instanceid is the student, because the context is that of a user.
defineCommentArea(`${BLOG_COMMENTS.component}/${BLOG_COMMENTS.area}`, {
    getCourse: () => SITE_HOME_ID,
    comments: () => [
        {
            contextlevel: 'user',
            instanceid: STUDENT_ID,
            component: BLOG_COMMENTS.component,
            itemid: 15,
            area: BLOG_COMMENTS.area,
            user: 6,
            content: 'I count them too!',
            timecreated: daysAgo(5),
        },
    ],
});
