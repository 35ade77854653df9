#include "PDF/Annots/CurveFit.h"

#include "Common/PlaneGeometry.h"

namespace vnx::PDF::Annots {
namespace {

using Samples = std::span<const Point>;
/// For each sample, where on the curve it is taken to lie: from 0 to 1.
using Parameters = std::vector<double>;

constexpr int e_max_attempts = 4;
/// Deeper ranges are halved. A zigzag has its worst sample always next to an end, which would take quadratic time.
constexpr int e_max_free_splits = 32;

/// Of length 1 or 0, each pointing from its end into the curve.
struct Tangents {
    Point first, last;
};

struct Fit {
    BezierSegment segment;
    double max_error = 0;  ///< A squared distance.
    size_t worst = 1;      ///< The inner sample that has it, or is next to it.
};

template <size_t count>
Point Evaluate(std::array<Point, count> points, double t) {
    for (size_t level = count - 1; level > 0; --level)
        for (size_t i = 0; i < level; ++i)
            points[i] = (1 - t) * points[i] + t * points[i + 1];
    return points[0];
}

template <size_t count>
std::array<Point, count - 1> Differentiate(const std::array<Point, count>& points) {
    std::array<Point, count - 1> derivative;
    for (size_t i = 0; i + 1 < count; ++i)
        derivative[i] = double(count - 1) * (points[i + 1] - points[i]);
    return derivative;
}

BezierSegment MakeSegment(Samples samples, Tangents tangents, double first_handle, double last_handle) {
    const Point start = samples.front(), end = samples.back();
    return {start, start + first_handle * tangents.first, end + last_handle * tangents.last, end};
}

Parameters ChordLengthParameterize(Samples samples) {
    Parameters parameters(samples.size());
    for (size_t i = 1; i < samples.size(); ++i)
        parameters[i] = parameters[i - 1] + Length(samples[i] - samples[i - 1]);
    if (const double total = parameters.back(); total > 0)
        for (double& t : parameters)
            t /= total;
    return parameters;
}

/// Finds the lengths of the two handles by least squares.
BezierSegment GenerateBezier(Samples samples, const Parameters& parameters, Tangents tangents) {
    double c00 = 0, c01 = 0, c11 = 0, x0 = 0, x1 = 0;
    for (size_t i = 0; i < samples.size(); ++i) {
        const double t = parameters[i], s = 1 - t;
        const double b0 = s * s * s, b1 = 3 * t * s * s, b2 = 3 * t * t * s, b3 = t * t * t;
        const Point a1 = b1 * tangents.first, a2 = b2 * tangents.last;
        const Point rest = samples[i] - ((b0 + b1) * samples.front() + (b2 + b3) * samples.back());
        c00 += Dot(a1, a1);
        c01 += Dot(a1, a2);
        c11 += Dot(a2, a2);
        x0 += Dot(a1, rest);
        x1 += Dot(a2, rest);
    }
    const double det = c00 * c11 - c01 * c01;
    const double first_handle = det < 1e-5 ? 0 : (x0 * c11 - x1 * c01) / det;
    const double last_handle = det < 1e-5 ? 0 : (c00 * x1 - c01 * x0) / det;

    const double chord = Length(samples.back() - samples.front());
    if (first_handle < 1e-6 * chord || last_handle < 1e-6 * chord)
        return MakeSegment(samples, tangents, chord / 3, chord / 3);
    return MakeSegment(samples, tangents, first_handle, last_handle);
}

/// How far the curve bulges out between sample `index` and the next, beyond what a good curve may.
double GetExcessiveBulge(Samples samples, const Parameters& parameters, const BezierSegment& segment, size_t index) {
    const Point from = samples[index], to = samples[index + 1];
    const Point between = Evaluate(segment, (parameters[index] + parameters[index + 1]) / 2);
    return std::max(0., Length(between - Midpoint(from, to)) - Length(to - from) / 8);
}

Fit ComputeMaxError(Samples samples, const Parameters& parameters, const BezierSegment& segment) {
    Fit fit{segment};
    for (size_t i = 1; i + 1 < samples.size(); ++i) {
        if (const double error = SquaredLength(Evaluate(segment, parameters[i]) - samples[i]); error >= fit.max_error) {
            fit.max_error = error;
            fit.worst = i;
        }
    }
    // The samples of a quick pen lie far apart.
    for (size_t i = 0; i + 1 < samples.size(); ++i) {
        const double bulge = GetExcessiveBulge(samples, parameters, segment, i);
        if (bulge * bulge > fit.max_error) {
            fit.max_error = bulge * bulge;
            fit.worst = std::min(i + 1, samples.size() - 2);
        }
    }
    return fit;
}

/// One step towards the parameter at which the segment is nearest to the point.
double NewtonRaphsonRootFind(const BezierSegment& segment, Point point, double t) {
    const std::array<Point, 3> derivative = Differentiate(segment);
    const Point offset = Evaluate(segment, t) - point, velocity = Evaluate(derivative, t);
    const double denominator = Dot(velocity, velocity) + Dot(offset, Evaluate(Differentiate(derivative), t));
    return denominator == 0 ? t : t - Dot(offset, velocity) / denominator;
}

void Reparameterize(Samples samples, Parameters& parameters, const BezierSegment& segment) {
    for (size_t i = 0; i < samples.size(); ++i)
        parameters[i] = NewtonRaphsonRootFind(segment, samples[i], parameters[i]);
}

/// A fit that is near the mark is tried again with better parameters.
Fit FitOneSegment(Samples samples, Tangents tangents, double error) {
    Parameters parameters = ChordLengthParameterize(samples);
    Fit fit = ComputeMaxError(samples, parameters, GenerateBezier(samples, parameters, tangents));
    if (fit.max_error >= error * error)
        return fit;
    for (int attempt = 0; attempt < e_max_attempts && fit.max_error >= error; ++attempt) {
        Reparameterize(samples, parameters, fit.segment);
        fit = ComputeMaxError(samples, parameters, GenerateBezier(samples, parameters, tangents));
    }
    return fit;
}

void FitCubic(Samples samples, Tangents tangents, double error, int depth, std::vector<BezierSegment>& segments) {
    if (samples.size() == 2) {
        const double handle = Length(samples[1] - samples[0]) / 3;
        return segments.push_back(MakeSegment(samples, tangents, handle, handle));
    }
    const Fit fit = FitOneSegment(samples, tangents, error);
    if (fit.max_error < error)
        return segments.push_back(fit.segment);

    const size_t split = depth < e_max_free_splits ? fit.worst : samples.size() / 2;
    const Point backwards = Normalized(samples[split - 1] - samples[split + 1]);
    FitCubic(samples.first(split + 1), {tangents.first, backwards}, error, depth + 1, segments);
    FitCubic(samples.subspan(split), {-1 * backwards, tangents.last}, error, depth + 1, segments);
}

}  // namespace

void FitCurve(Samples samples, double error, std::vector<BezierSegment>& segments) {
    const size_t last = samples.size() - 1;
    const Tangents tangents{Normalized(samples[1] - samples[0]), Normalized(samples[last - 1] - samples[last])};
    FitCubic(samples, tangents, error, 0, segments);
}

}  // namespace vnx::PDF::Annots
