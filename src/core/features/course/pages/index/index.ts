import { Component } from '@angular/core';

/** The page that a course opens in: its contents, and what features have beside them. */
@Component({ selector: 'core-course-index-page', template: '' })
export class CoreCourseIndexPage {}
